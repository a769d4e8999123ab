import { StyleSheet, View } from "react-native";
import type {
  CostSourceCategory,
  CostSourceChecklist,
  CostSourceDetail,
  CostSourceExpense,
  CostSourceFuel,
} from "../../money-book/messages/cost-source";
import { formatPesos } from "../../money-book/money";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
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
      <SourceLine>{`Remaining to allocate: ${formatPesos(fuel.remainingCentavos)}`}</SourceLine>
      <SourceLine>{`Allocated: ${formatPesos(fuel.allocatedCentavos)}`}</SourceLine>
      {!fuel.split && (
        <SourceNote>
          {`This unsplit cost currently belongs to ${tripNo(tripId)}. Splitting replaces that attribution.`}
        </SourceNote>
      )}
      {fuel.lines.map((line) => (
        <SourceLine key={`${line.requestId} ${line.tripId}`}>
          {`${tripNo(line.tripId)} · ${formatPesos(line.amountCentavos)}`}
        </SourceLine>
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
      <SourceLine>{`${costCategoryLabels[category]} · ${coverage}`}</SourceLine>
      <SourceLine>{`Approved ${formatPesos(approvedCentavos)} · ${pendingCount} pending claims`}</SourceLine>
      {reason !== null && <SourceNote>{`Last review: ${reason}`}</SourceNote>}
    </View>
  );
}

const styles = StyleSheet.create({ category: { paddingTop: space.sm } });
