/*
 * Shows which balances in the sample company need another look, without posting anything. The
 * shared sample book supplies the phase, any retained request and a book that is free to be shown;
 * the figures are worked out from that book and handed to the follow-up queue, which returns the
 * head and the rows for the frame. While a request is retained or the figures fail, a notice takes
 * the place of the balances. Refreshing reads the book again, and a new book leads to new figures.
 */
import { useRouter } from "expo-router";
import { useMemo } from "react";
import { financialFollowUp } from "../../money-book/views/follow-up";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import { cashDrivers, receiptCustomers, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { useFollowUpQueue } from "../money/follow-up-queue";
import { useSampleBook, workedOut } from "../sample-workspace/use-sample-book";

/**
 * Keyed by the names the queue hands to its open callback. The literal types let the router check
 * each path.
 */
const SCREENS = {
  collections: "/collection-review-preview",
  customer: "/customer-statements-preview",
  reimbursements: "/reimbursements-preview",
  driver: "/driver-statements-preview",
} as const;

/** Whose money needs another look in the sample company. It only reads. */
export function FollowUpWorkspace() {
  const router = useRouter();
  const { controller, phase, freeBook, retained } = useSampleBook();
  // With no free book the callback returns before anything is computed. Figures that can't be
  // worked out, such as those about an unknown customer, come back as failed and lead to the alert
  // below.
  const { figures: followUp, failed } = useMemo(
    () =>
      workedOut(
        () => freeBook && financialFollowUp(freeBook, sampleExpenseOffice, receiptCustomers, cashDrivers),
      ),
    [freeBook],
  );
  const queue = useFollowUpQueue(followUp, { open: (screen) => router.push(SCREENS[screen]) });
  return (
    <DetailScreen
      title="Financial follow-up"
      subtitle="Know which balances need another look"
      rows={queue.rows}
    >
      <LocalNotice title="Read-only office sample">
        Local synthetic records only. This is not a company profit report or financial close. No money is
        posted, transferred or automatically offset.
      </LocalNotice>
      <ReceiptAction quiet disabled={phase === "loading"} onPress={() => void controller.read()}>
        Refresh financial follow-up
      </ReceiptAction>
      <LiveText>{phase === "loading" ? "Reading financial follow-ups…" : ""}</LiveText>
      {retained && (
        <Words>
          A retained request needs recovery in its original workspace. Follow-up values are hidden.
        </Words>
      )}
      {(phase === "blocked" || failed) && (
        <AlertText>
          Financial follow-up is unavailable. No partial or stale balances are shown. Preserve this
          installation and refresh local records.
        </AlertText>
      )}
      {queue.head}
    </DetailScreen>
  );
}
