import { StyleSheet, View } from "react-native";
import { fuelLineKey } from "../../money-book/costs/fuel-history";
import type {
  CostSourceCategory,
  CostSourceChecklist,
  CostSourceDetail,
  CostSourceExpense,
  CostSourceFuel,
} from "../../money-book/messages/cost-source";
import { formatPesos } from "../../money-book/money";
import { Card } from "../../ui/frames/card";
import { Line, Note } from "../../ui/frames/words";
import { KnownIds, KnownLine, useKnownWords } from "../../ui/kit/known-records";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { space } from "../../ui/theme/tokens";
import { paymentClaimLabels } from "./request-presentation";
import { SourceAmount } from "./source-amount";

/** An expense, or what is known of the costs of a trip. */
export function CostSourceCard({ detail }: { detail: CostSourceDetail }) {
  return detail.view === "expense" ? (
    <ExpenseCard expense={detail.expense} />
  ) : (
    <ChecklistCard checklist={detail.checklist} />
  );
}

function ExpenseCard({ expense }: { expense: CostSourceExpense }) {
  const { tripId, category, status, incurredDate, attachmentCount, paymentClaim, fuel } = expense;
  return (
    <Card title={expense.description}>
      <KnownLine>{[tripId, costCategoryLabels[category], status].join(" · ")}</KnownLine>
      <SourceAmount>{formatPesos(expense.amountCentavos)}</SourceAmount>
      <Line>{`${incurredDate} · ${attachmentCount} supporting photos`}</Line>
      <Note>
        {`Payment claim: ${paymentClaimLabels[paymentClaim]}. Cost approval does not prove payment.`}
      </Note>
      {fuel && <FuelLines fuel={fuel} tripId={tripId} />}
    </Card>
  );
}

function FuelLines({ fuel, tripId }: { fuel: CostSourceFuel; tripId: string }) {
  const known = useKnownWords();
  return (
    <>
      <AmountLine label="Remaining to allocate: ">{formatPesos(fuel.remainingCentavos)}</AmountLine>
      <AmountLine label="Allocated: ">{formatPesos(fuel.allocatedCentavos)}</AmountLine>
      {!fuel.split && (
        <Note>
          {`This unsplit cost currently belongs to ${known(tripId).words}. Splitting replaces that attribution.`}
        </Note>
      )}
      {fuel.split && fuel.remainingCentavos > 0 && (
        <Note>{`${formatPesos(fuel.remainingCentavos)} counts for no trip until you split it, too.`}</Note>
      )}
      {fuel.lines.map((line) => (
        <KnownLine key={fuelLineKey(line.requestId, line.tripId)}>
          {`${line.tripId} · ${formatPesos(line.amountCentavos)}`}
        </KnownLine>
      ))}
    </>
  );
}

function ChecklistCard({ checklist }: { checklist: CostSourceChecklist }) {
  const { words, ...known } = useKnownWords()(`${checklist.id} · Cost checklist`);
  return (
    <Card title={words}>
      <KnownIds {...known} />
      <Note>Missing costs remain unknown. This is not payment confirmation or financial close.</Note>
      {checklist.categories.map((category) => (
        <CategoryLines key={category.category} {...category} />
      ))}
    </Card>
  );
}

function CategoryLines(props: CostSourceCategory) {
  const { category, state, stale, approvedCentavos, pendingCount, reason } = props;
  const coverage = stale ? "Review again" : coverageLabels[state];
  return (
    <View style={styles.category}>
      <Line strong>{`${costCategoryLabels[category]} · ${coverage}`}</Line>
      <Note>{`Approved ${formatPesos(approvedCentavos)} · ${pendingCount} pending claims`}</Note>
      {reason !== null && <Note>{`Last review: ${reason}`}</Note>}
    </View>
  );
}

const styles = StyleSheet.create({ category: { paddingTop: space.sm } });
