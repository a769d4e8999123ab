import { useRouter } from "expo-router";
import { useEffect, useMemo, useState } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";
import { financialFollowUp } from "../../money-book/views/follow-up";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import { useSnapshot, type Watched } from "../../ui/use-snapshot";
import { useFollowUpQueue } from "./follow-up-queue";

/** What this screen needs of the controller of the sample company's money book. */
export interface SampleBookReader extends Watched<{
  readonly phase: "loading" | "ready" | "saving" | "uncertain" | "blocked";
  /** `pending` is a request whose outcome is open. */
  readonly data: { readonly book: MoneyBook; readonly pending: unknown } | null;
}> {
  read(): Promise<void>;
}

export interface FollowUpWorkspaceProps {
  /** Opens the book for this screen alone. */
  openBook(): SampleBookReader;
  office: ActorFacts;
  customers: readonly CustomerFacts[];
  drivers: readonly DriverFacts[];
}

const SCREENS = {
  collections: "/collection-review-preview",
  customer: "/customer-statements-preview",
  reimbursements: "/reimbursements-preview",
  driver: "/driver-statements-preview",
} as const;

/** Whose money needs another look in the sample company. It only reads. */
export function FollowUpWorkspace({ openBook, office, customers, drivers }: FollowUpWorkspaceProps) {
  const router = useRouter();
  const [controller] = useState(openBook);
  const { phase, data } = useSnapshot(controller);
  useEffect(() => void controller.read(), [controller]);

  const isPending = data?.pending != null;
  const book = phase === "ready" && data && !isPending ? data.book : null;
  const followUp = useMemo(() => {
    try {
      return book && financialFollowUp(book, office, customers, drivers);
    } catch {
      return "failed";
    }
  }, [book, office, customers, drivers]);
  const hasFailed = followUp === "failed";
  const queue = useFollowUpQueue(hasFailed ? null : followUp, {
    open: (screen) => router.push(SCREENS[screen]),
  });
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
      <ReceiptAction disabled={phase === "loading"} onPress={() => void controller.read()}>
        Refresh financial follow-up
      </ReceiptAction>
      <LiveText>{phase === "loading" ? "Reading financial follow-ups…" : ""}</LiveText>
      {isPending && (
        <Words>
          A retained request needs recovery in its original workspace. Follow-up values are hidden.
        </Words>
      )}
      {(phase === "blocked" || hasFailed) && (
        <AlertText>
          Financial follow-up is unavailable. No partial or stale balances are shown. Preserve this
          installation and refresh local records.
        </AlertText>
      )}
      {queue.head}
    </DetailScreen>
  );
}
