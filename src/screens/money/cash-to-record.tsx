import { use } from "react";
import { MOST_CHOICES } from "../../money-book/messages/action-context";
import { formatPesos, sumCentavos } from "../../money-book/money";
import type { ActionDraftOf } from "../../requests/source-actions/action-draft";
import { sourceOf, type ActionBundle } from "../../requests/source-actions/action-form";
import { paidFromCash } from "../../requests/source-actions/payments";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import type { Entries } from "../../ui/kit/entries";
import { CashOnHand } from "../../ui/kit/money/cash-on-hand";
import { uiManilaToday } from "../../ui/kit/work-dates";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { MoneyWaysContext } from "./next-steps/saved-step";

export interface CashToRecordProps {
  entries: Entries<ActionDraftOf<"record-driver-cash">>;
  bundle: ActionBundle;
}

/**
 * Shown before a driver's cash is counted or taken: what they spent and collected, but isn't in the tracked cash yet.
 * Without it, an honest driver would seem to be short.
 */
export function CashToRecord({ entries, bundle }: CashToRecordProps) {
  const ways = use(MoneyWaysContext);
  const action = useSnapshotPart(entries, (draft) => draft.action);
  const { uncounted, cashExpenses } = bundle.context;
  if (!uncounted || action === "expense") return null;
  const { spent, reportedSpent, reportedCollected } = uncounted;
  const hasReports = reportedSpent + reportedCollected > 0;
  if (spent === 0 && !hasReports) return null;

  const recordable = sumCentavos(cashExpenses.map(({ amountCentavos }) => amountCentavos));
  // The form gets only so many expenses. Where there may be more, nothing is known of the rest.
  const stuck = cashExpenses.length < MOST_CHOICES ? spent - recordable : 0;
  const { source } = sourceOf(bundle, "cash", "driver-cash");
  // The form also offers what was spent before the opening balance, which isn't to be recorded. Where there may be any of
  // that, none is proposed.
  const first = recordable <= spent ? cashExpenses[0] : undefined;
  return (
    <Card title="Not in the tracked cash yet">
      <CashOnHand tracked={source.currentBalanceCentavos} uncounted={uncounted} />
      {stuck > 0 && (
        <Words>
          {`${formatPesos(stuck)} was spent on a trip that has changed since. It can’t be recorded as paid any more.`}
        </Words>
      )}
      {action === "count" && <Words>Counted before that is settled, it stays a difference for good.</Words>}
      {first && (
        <ReceiptAction
          onPress={() => entries.change({ date: uiManilaToday(Date.now()), ...paidFromCash(first) })}
        >
          {`Record first: ${first.description} · ${formatPesos(first.amountCentavos)}`}
        </ReceiptAction>
      )}
      {hasReports && ways && (
        <ReceiptAction opens onPress={ways.review}>
          Review driver reports
        </ReceiptAction>
      )}
    </Card>
  );
}
