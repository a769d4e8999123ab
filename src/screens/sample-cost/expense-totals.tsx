/*
 * Sums up the claims of one chosen trip by status and by category, and shows the trip's margin
 * panel beneath. The chosen trip is local state; a change of trip, book or actor works the summary
 * out again. If the figures can't be worked out, an alert stands in their place and the margin
 * panel gets null, while the rest of the screen stays usable. The lines below only format what the
 * summary holds.
 */
import { useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { counted } from "../../basics/texts";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { formatPesos } from "../../money-book/money";
import {
  summarizeTripExpenses,
  type CategoryTotals,
  type StatusTotals,
  type TripExpenseSummary,
} from "../../money-book/views/trip-expenses";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { Line, Note, Words } from "../../ui/frames/words";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { SelectionField } from "../../ui/kit/choices/selection-field";
import { costCategoryLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { ChargeMarginPanel } from "../../ui/kit/money/charge-margin-panel";
import { readAsOne } from "../../ui/kit/read-as-one";
import { useRoles } from "../../ui/theme/scheme";
import { assignments } from "../../workspaces/lab/assignments";
import { tripOptions } from "../sample-workspace/trip-options";
import { workedOut } from "../sample-workspace/use-sample-book";
import { SUMMARY_UNAVAILABLE } from "./summary-unavailable";

export interface ExpenseTotalsProps {
  book: MoneyBook;
  actor: ActorFacts;
  choose(request: ChoiceRequest): void;
}

/** What the claims of one trip come to. */
export function ExpenseTotals({ book, actor, choose }: ExpenseTotalsProps) {
  // Starts with the first assignment, so there is a trip to sum up from the first render on. The
  // list of assignments must not be empty, or reading the id throws.
  const [tripId, selectTrip] = useState(assignments[0]!.id);
  // The sum can fail, for one when amounts grow beyond what the book can add up. Run within
  // workedOut, such a failure leaves figures empty instead of breaking the screen. The memo
  // compares by identity, so a changed book has to arrive as a new object to be counted.
  const { figures: summary } = useMemo(
    () => workedOut(() => summarizeTripExpenses(book, actor, tripId)),
    [book, actor, tripId],
  );
  return (
    <Card title="Expenses by trip">
      <SelectionField
        label="Summary trip"
        icon="truck-outline"
        value={tripId}
        placeholder="Choose trip"
        onPress={() => choose({ title: "Choose summary trip", options: tripOptions, choose: selectTrip })}
      />
      {summary ? <TripTotals summary={summary} /> : <AlertText>{SUMMARY_UNAVAILABLE}</AlertText>}
      <ChargeMarginPanel margin={summary?.margin ?? null} />
    </Card>
  );
}

/**
 * Takes a finished summary, so it needs no case for missing figures. Only the approved line counts
 * as cost; pending and rejected amounts stand beside it and are labelled as excluded.
 */
function TripTotals({ summary }: { summary: TripExpenseSummary }) {
  const { ok, due, liveText } = useRoles();
  const { recordCount, tripId, approved, pending, rejected, categories } = summary;
  return (
    <>
      <Line>{`${counted(recordCount, "recorded claim")} for ${tripId}`}</Line>
      <StatusLine label="Approved costs recorded" totals={approved} color={ok} />
      <StatusLine label="Pending review · Excluded" totals={pending} color={liveText} />
      <StatusLine label="Rejected claims · Excluded" totals={rejected} color={due} />
      <Note>
        Split fuel contributes only the amount allocated to this trip. Approved unpaid expenses still count.
        These totals do not show paid amounts, driver cash or reimbursements.
      </Note>
      {categories.map((totals) => (
        <CategoryLine key={totals.category} totals={totals} />
      ))}
    </>
  );
}

/**
 * Label, amount and count are separate texts on the screen but are read out as one, such as
 * "Approved costs recorded: ₱500.00, 1 claim". The amount line has an empty label because the note
 * above it already shows the words.
 */
function StatusLine({ label, totals, color }: { label: string; totals: StatusTotals; color: string }) {
  const amount = formatPesos(totals.amountCentavos);
  const count = counted(totals.count, "claim");
  return (
    <View {...readAsOne(`${label}: ${amount}, ${count}`)}>
      <Note>{label}</Note>
      <AmountLine label="" after={` · ${count}`} weight="heading" color={color}>
        {amount}
      </AmountLine>
    </View>
  );
}

/**
 * One category with its three statuses side by side, so that pending or rejected money isn't taken
 * for approved cost.
 */
function CategoryLine({ totals }: { totals: CategoryTotals }) {
  const { line } = useRoles();
  const { category, approved, pending, rejected } = totals;
  const amountOf = ({ amountCentavos }: StatusTotals) => formatPesos(amountCentavos);
  return (
    <View style={[styles.category, { borderTopColor: line }]}>
      <Line strong>{costCategoryLabels[category]}</Line>
      <Words>
        {`Approved ${amountOf(approved)} · Pending ${amountOf(pending)} · Rejected ${amountOf(rejected)}`}
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({
  category: { borderTopWidth: StyleSheet.hairlineWidth, paddingTop: 8 },
});
