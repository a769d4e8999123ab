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
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { tripNo } from "../../ui/kit/trip-words";
import { space } from "../../ui/theme/tokens";
import { paymentClaimLabels } from "./request-presentation";
import { SourceAmount, SourceCard, SourceLine, SourceNote } from "./source-card";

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
    <SourceCard title={expense.description}>
      <SourceLine>{[tripNo(tripId), costCategoryLabels[category], status].join(" · ")}</SourceLine>
      <SourceAmount>{formatPesos(expense.amountCentavos)}</SourceAmount>
      <SourceLine>{`${incurredDate} · ${attachmentCount} supporting photos`}</SourceLine>
      <SourceNote>
        {`Payment claim: ${paymentClaimLabels[paymentClaim]}. Cost approval does not prove payment.`}
      </SourceNote>
      {fuel && <FuelLines fuel={fuel} tripId={tripId} />}
    </SourceCard>
  );
}

function FuelLines({ fuel, tripId }: { fuel: CostSourceFuel; tripId: string }) {
  return (
    <>
      <AmountLine label="Remaining to allocate: ">{formatPesos(fuel.remainingCentavos)}</AmountLine>
      <AmountLine label="Allocated: ">{formatPesos(fuel.allocatedCentavos)}</AmountLine>
      {!fuel.split && (
        <SourceNote>
          {`This unsplit cost currently belongs to ${tripNo(tripId)}. Splitting replaces that attribution.`}
        </SourceNote>
      )}
      {fuel.lines.map((line) => (
        <AmountLine key={fuelLineKey(line.requestId, line.tripId)} label={`${tripNo(line.tripId)} · `}>
          {formatPesos(line.amountCentavos)}
        </AmountLine>
      ))}
    </>
  );
}

function ChecklistCard({ checklist }: { checklist: CostSourceChecklist }) {
  return (
    <SourceCard title={`${tripNo(checklist.id)} · Cost checklist`}>
      <SourceNote>
        Missing costs remain unknown. This is not payment confirmation or financial close.
      </SourceNote>
      {checklist.categories.map((category) => (
        <CategoryLines key={category.category} {...category} />
      ))}
    </SourceCard>
  );
}

function CategoryLines(props: CostSourceCategory) {
  const { category, state, stale, approvedCentavos, pendingCount, reason } = props;
  const coverage = stale ? "Review again" : coverageLabels[state];
  return (
    <View style={styles.category}>
      <SourceLine strong>{`${costCategoryLabels[category]} · ${coverage}`}</SourceLine>
      <SourceNote>{`Approved ${formatPesos(approvedCentavos)} · ${pendingCount} pending claims`}</SourceNote>
      {reason !== null && <SourceNote>{`Last review: ${reason}`}</SourceNote>}
    </View>
  );
}

const styles = StyleSheet.create({ category: { paddingTop: space.sm } });
