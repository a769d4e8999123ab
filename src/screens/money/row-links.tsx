import type { FinancialReadPage, FinancialReadRow } from "../../money-book/messages/financial-read";
import type { SourceSelection, SourceView } from "../../money-book/messages/source-actions";
import type { FinancialReadController } from "../../requests/financial-read-controller";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import type { RowActions } from "./financial-read-content";

/** One way on from a line of the company's money. */
export interface RowLink {
  label: string;
  /** For screen readers: also names the line, as other lines have the same button. */
  accessibilityLabel?: string;
  open(): void;
}

/** The buttons of each line. They do nothing once the controller shows another page. */
export function rowActionsOf(
  controller: Pick<FinancialReadController, "getSnapshot">,
  linksOf: (row: FinancialReadRow, page: FinancialReadPage) => readonly RowLink[],
): RowActions {
  return (row, page) =>
    linksOf(row, page).map(({ open, label, ...spoken }) => (
      <ReceiptAction
        key={label}
        opens
        {...spoken}
        onPress={() => {
          // The controller may have read another page since the button was drawn.
          if (controller.getSnapshot().data === page) open();
        }}
      >
        {label}
      </ReceiptAction>
    ));
}

/** The records behind a line of the office's history. The first is what the line itself is about. */
export function sourceLinks(
  row: FinancialReadRow,
  page: Pick<FinancialReadPage, "view">,
  open: (selection: SourceSelection) => void,
): readonly RowLink[] {
  return sourcesOf(row, page).map(([label, view, sourceId]) => ({
    label,
    open: () => open({ view, sourceId }),
  }));
}

type Source = readonly [label: string, view: SourceView, sourceId: string];

function sourcesOf(row: FinancialReadRow, { view }: Pick<FinancialReadPage, "view">): readonly Source[] {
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
