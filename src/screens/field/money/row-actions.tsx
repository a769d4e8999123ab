import type { FinancialReadPage, FinancialReadRow } from "../../../money-book/messages/financial-read";
import type { SourceSelection, SourceView } from "../../../money-book/messages/source-actions";
import type { FinancialReadController } from "../../../requests/financial-read-controller";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import type { RowActions } from "../../money/financial-read-content";

/** The ways from a line of the office's history to the records behind it. */
export function createRowActions(
  controller: Pick<FinancialReadController, "getSnapshot">,
  open: (selection: SourceSelection) => void,
): RowActions {
  return (row, page) =>
    linksOf(row, page).map(([label, view, sourceId]) => (
      <ReceiptAction
        key={label}
        onPress={() => {
          // What the line says may be gone by now.
          if (controller.getSnapshot().data === page) open({ view, sourceId });
        }}
      >
        {label}
      </ReceiptAction>
    ));
}

type Link = readonly [label: string, view: SourceView, sourceId: string];

function linksOf(row: FinancialReadRow, { view }: FinancialReadPage): readonly Link[] {
  const { sourceId, relatedIds, method, status } = row;
  const [relatedId = sourceId] = relatedIds;
  const source = "Open source record";
  switch (view) {
    case "expenses": {
      const isPayable = method === "personal_funds" && status === "approved";
      return [
        [source, "expense", sourceId],
        ["Review trip cost checklist", "trip", relatedId],
        ...(isPayable ? [["Review reimbursement", "reimbursement", sourceId] as const] : []),
      ];
    }
    case "collections":
      return [[source, "collection", sourceId]];
    case "driver":
      return [[source, "cash", sourceId]];
    default:
      // A payment is looked at from the expense that it pays back.
      return [[source, "reimbursement", relatedId]];
  }
}
