/*
 * Draws a read-only review of the money of the sample trips. The book comes from useSampleBook,
 * buildMoneyReview turns it into one row per trip, and MoneyReviewQueue shows the rows. Rows are
 * worked out from freeBook rather than book, so no amounts appear while freeBook is withheld. The
 * single action here asks the controller to read the local records again.
 */
import { useMemo } from "react";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line, Words } from "../../ui/frames/words";
import { useRoles } from "../../ui/theme/scheme";
import { assignments } from "../../workspaces/lab/assignments";
import { expenseTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { useSampleBook, workedOut } from "../sample-workspace/use-sample-book";
import { buildMoneyReview } from "./money-review";
import { MoneyReviewQueue } from "./money-review-queue";

/**
 * Built once when the module loads, so the memo below needn't depend on it. An empty list, a
 * repeated id or more than 50 trips would make buildMoneyReview throw.
 */
const REVIEW_TRIPS = assignments.map(({ id }) => expenseTrip(id));

/** Tells the office which trips still lack charges or costs. It changes nothing. */
export function MoneyReviewWorkspace() {
  const { liveText } = useRoles();
  const { controller, phase, book, retained, freeBook } = useSampleBook();
  // Without a freeBook there are no rows, and that alone is no failure. The actor and the trips
  // are constants, which leaves freeBook as the one thing that calls for new rows.
  const { figures: rows, failed } = useMemo(
    () => workedOut(() => freeBook && buildMoneyReview(freeBook, sampleExpenseOffice, REVIEW_TRIPS)),
    [freeBook],
  );
  // Loading isn't counted here, as it has its own line below.
  const isUnavailable = phase === "blocked" || phase === "uncertain" || failed;
  return (
    <DetailScreen title="Money review" subtitle="Find sample trips that still need financial review">
      <LocalNotice title="Read-only office sample">
        This queue reads locally saved sample charges and costs. It shows no customer balance, collection,
        driver cash or company profit. Zero claims does not mean zero trip cost.
      </LocalNotice>
      <ReceiptAction
        quiet
        disabled={phase === "loading" || phase === "saving"}
        onPress={() => void controller.read()}
      >
        Refresh local review
      </ReceiptAction>
      {phase === "loading" && <Words>Reading local review records…</Words>}
      {book && retained && (
        <Line strong color={liveText}>
          A saved request needs recovery in its original workspace. Review values are hidden until it is
          resolved. This queue has not resent anything.
        </Line>
      )}
      <AlertText>
        {isUnavailable
          ? "Review records are unavailable. No partial or stale amounts are shown. Keep this installation and read local records again."
          : ""}
      </AlertText>
      {rows && <MoneyReviewQueue rows={rows} />}
      <Words>
        Approved unpaid costs count. Unallocated fuel remains separate. Collections, tax adjustments, overhead
        and depreciation are excluded from recorded margin. Cost checks are not financial close.
      </Words>
    </DetailScreen>
  );
}
