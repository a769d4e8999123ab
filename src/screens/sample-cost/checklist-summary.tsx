import { Text, View } from "react-native";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { SetCoverage } from "../../money-book/model/commands";
import type { CoverageDecision } from "../../money-book/model/records";
import { COST_CATEGORIES, formatPesos } from "../../money-book/money";
import type { ChecklistCategory, TripCostChecklist } from "../../money-book/views/cost-checklist";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading } from "../../ui/frames/words";
import { latestOf } from "../../ui/kit/latest";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";
import { SourceCard, SourceLine, SourceNote } from "../money/source-card";

/** One review of a category, as it was entered. */
export function ChecklistCommandSummary({ command }: { command: SetCoverage }) {
  const { ink } = useRoles();
  const { tripId, category, state, reason } = command;
  return (
    <>
      <Text role="heading" style={[type.bodyStrong, { color: ink }]}>
        {`${tripId} · ${costCategoryLabels[category]} · ${coverageLabels[state]}`}
      </Text>
      <SourceLine>{`Reason: ${reason}`}</SourceLine>
      <SourceNote>
        This confirms only the category review for the current saved costs. New or changed costs require
        another review. No charges, payment or financial close.
      </SourceNote>
    </>
  );
}

export interface ChecklistSummaryProps {
  book: MoneyBook;
  /** Of one trip in the book. */
  checklist: TripCostChecklist;
}

/** How far a trip's costs are accounted for, and who said so. */
export function ChecklistSummary({ book, checklist }: ChecklistSummaryProps) {
  const { tripId, categories } = checklist;
  const ofTrip = (record: { tripId: string }) => record.tripId === tripId;
  const reviews = book.coverage?.filter(ofTrip) ?? [];
  return (
    <>
      <Progress checklist={checklist} isCharged={book.charges?.some(ofTrip) === true} />
      {categories.map((costs) => (
        <CategoryCard key={costs.category} costs={costs} />
      ))}
      {reviews.length > 0 && <History reviews={reviews} />}
    </>
  );
}

function Progress({ checklist, isCharged }: { checklist: TripCostChecklist; isCharged: boolean }) {
  const { liveSoft, ink } = useRoles();
  const line = [type.body, { color: ink }];
  const margin = isCharged
    ? "Local charges reviewed. See Trip charges for recorded margin."
    : "Trip margin unavailable. Verified charges are not connected.";
  return (
    <View style={[officeStyles.card, { backgroundColor: liveSoft }]}>
      <Heading>{`${checklist.resolvedCount} of ${COST_CATEGORIES.length} categories checked`}</Heading>
      <Text style={line}>
        {checklist.complete
          ? "All cost categories explicitly checked locally."
          : "Costs incomplete · Review the missing categories."}
      </Text>
      <Text style={line}>
        {`${margin} A checked category does not mean paid, and does not settle unallocated fuel.`}
      </Text>
    </View>
  );
}

function CategoryCard({ costs }: { costs: ChecklistCategory }) {
  const { liveText } = useRoles();
  const { category, state, stale, decision, approvedCentavos, pendingCount } = costs;
  return (
    <SourceCard title={`${costCategoryLabels[category]} · ${stale ? "Review again" : coverageLabels[state]}`}>
      <AmountLine label="Approved " after={` · ${pendingCount} pending claims`}>
        {formatPesos(approvedCentavos)}
      </AmountLine>
      {stale && (
        <Text style={[type.bodyStrong, { color: liveText }]}>
          Costs changed since the previous review. This category is Missing until checked again.
        </Text>
      )}
      {decision ? (
        <>
          <SourceLine>{`Last review: ${coverageLabels[decision.state]} · ${decision.reason}`}</SourceLine>
          <SourceNote>{`${decision.at} · ${decision.by}`}</SourceNote>
        </>
      ) : (
        <SourceNote>No explicit review yet. No recorded costs does not mean zero cost.</SourceNote>
      )}
    </SourceCard>
  );
}

function History({ reviews }: { reviews: readonly CoverageDecision[] }) {
  const { latest, shown } = latestOf(reviews, "saved reviews. Earlier history is retained.");
  return (
    <SourceCard title="Checklist history">
      <SourceNote>{shown}</SourceNote>
      {latest.map(({ requestId, category, state, reason, at, by }) => (
        <View key={requestId}>
          <SourceLine>{`${costCategoryLabels[category]} · ${coverageLabels[state]} · ${reason}`}</SourceLine>
          <SourceNote>{`${at} · ${by}`}</SourceNote>
        </View>
      ))}
    </SourceCard>
  );
}
