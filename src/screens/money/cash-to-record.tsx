import { formatPesos } from "../../money-book/money";
import type { ActionDraftOf } from "../../requests/source-actions/action-draft";
import type { ActionBundle } from "../../requests/source-actions/action-form";
import { paidFromCash } from "../../requests/source-actions/payments";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import type { Entries } from "../../ui/kit/entries";
import { CashOnHand } from "../../ui/kit/money/cash-on-hand";
import { useSnapshotPart } from "../../ui/use-snapshot";

export interface CashToRecordProps {
  entries: Entries<ActionDraftOf<"record-driver-cash">>;
  bundle: ActionBundle;
}

/** What to know before a driver's cash is counted or taken: the tracked cash alone would call them short. */
export function CashToRecord({ entries, bundle: { detail, context } }: CashToRecordProps) {
  const action = useSnapshotPart(entries, (draft) => draft.action);
  const { uncounted, cashExpenses } = context;
  const isKnown = uncounted !== undefined && Object.values(uncounted).some((amount) => amount > 0);
  if (
    action === "expense" ||
    !isKnown ||
    !("driver" in detail) ||
    !("currentBalanceCentavos" in detail.source)
  ) {
    return null;
  }
  const [first] = cashExpenses;
  return (
    <Card title="Not in the tracked cash yet">
      <CashOnHand tracked={detail.source.currentBalanceCentavos} uncounted={uncounted} />
      {first && (
        <ReceiptAction onPress={() => entries.change(paidFromCash(first))}>
          {`Record first: ${first.description} · ${formatPesos(first.amountCentavos)}`}
        </ReceiptAction>
      )}
    </Card>
  );
}
