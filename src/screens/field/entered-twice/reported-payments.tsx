import { use, useMemo } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { AlertText } from "../../../ui/frames/alert-text";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { isUndecided, needsReference, reportedPesos } from "../drivers-reports/review-rows";
import { useMoneyDecisions } from "../drivers-reports/use-money-decisions";
import { WaysToWorkContext } from "../open-requests/other-work";

/** What drivers have received from this customer, and somebody can still approve. */
export function useReportedPayments(runtime: FieldRuntime, customerId: string): readonly string[] {
  const rows = useSnapshotPart(runtime.review, (snapshot) => snapshot.rows);
  const reported = useMemo(
    () =>
      rows.filter(({ claim, download }) => claim.kind === "collection" && download.customerId === customerId),
    [rows, customerId],
  );
  const decisions = useMoneyDecisions(runtime, reported);
  if (!decisions.statusById) return [];
  return reported.flatMap((row) =>
    row.claim.kind === "collection" && isUndecided(row, decisions) && !needsReference(row, decisions)
      ? [reportedPesos(row.claim.payload.amountPesos)]
      : [],
  );
}

/** Leads to the review of payments that drivers reported: entered here as well, they would be in the book twice. */
export function ReportedPayments({ amounts, isNext }: { amounts: readonly string[]; isNext: boolean }) {
  const { review } = use(WaysToWorkContext);
  useMovedButtons(amounts.length);
  if (amounts.length === 0) return null;
  return (
    <>
      <AlertText>
        {`A Driver reported ${amounts.join(" and ")} from this customer. Approve that; don't enter it again.`}
      </AlertText>
      {review && (
        <ReceiptAction primary={isNext} opens onPress={review}>
          Open Review
        </ReceiptAction>
      )}
    </>
  );
}
