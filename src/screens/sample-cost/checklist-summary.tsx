/*
 * Presents the cost checklist of a trip: overall progress, a card for each category and the
 * history of reviews. The checklist arrives worked out, and the book is used only to find this
 * trip's saved reviews and whether it has a charge. A separate summary shows a single review
 * command by itself. The wording keeps apart what is easily mixed up: a checked category is
 * neither paid nor closed, and no recorded cost is not a cost of zero.
 */
import { View } from "react-native";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { SetCoverage } from "../../money-book/model/commands";
import type { CoverageDecision } from "../../money-book/model/records";
import { COST_CATEGORIES, formatPesos } from "../../money-book/money";
import type { ChecklistCategory, TripCostChecklist } from "../../money-book/views/cost-checklist";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note } from "../../ui/frames/words";
import { useKnownWords } from "../../ui/kit/known-records";
import { latestOf } from "../../ui/kit/latest";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useRoles } from "../../ui/theme/scheme";

/** One review of a category, as it was entered. */
export function ChecklistCommandSummary({ command }: { command: SetCoverage }) {
  const { tripId, category, state, reason } = command;
  const known = useKnownWords();
  return (
    <>
      <Heading small>
        {known(`${tripId} · ${costCategoryLabels[category]} · ${coverageLabels[state]}`).words}
      </Heading>
      <Line>{`Reason: ${reason}`}</Line>
      <Note>
        This confirms only the category review for the current saved costs. New or changed costs require
        another review. No charges, payment or financial close.
      </Note>
    </>
  );
}

/**
 * The two belong together: the trip id of the checklist selects the records from the book, so a
 * checklist from another book would be shown with the wrong history.
 */
export interface ChecklistSummaryProps {
  book: MoneyBook;
  /** The checklist of one trip in the book. */
  checklist: TripCostChecklist;
}

/** How far a trip's costs are accounted for, and who said so. */
export function ChecklistSummary({ book, checklist }: ChecklistSummaryProps) {
  const { tripId, categories } = checklist;
  // Reviews and charges both carry a trip id, so one test serves for both.
  const ofTrip = (record: { tripId: string }) => record.tripId === tripId;
  // A book may have no coverage list at all, which counts as no reviews and leaves the history
  // out.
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

/**
 * A saved charge changes only the sentence about the margin. It has no effect on the count or on
 * whether the costs are complete, since those come from the checklist.
 */
function Progress({ checklist, isCharged }: { checklist: TripCostChecklist; isCharged: boolean }) {
  const { liveSoft } = useRoles();
  const margin = isCharged
    ? "Local charges reviewed. See Trip charges for recorded margin."
    : "Trip margin unavailable. Verified charges are not connected.";
  // The total is the length of the category list, so the title stays right when a category is
  // added there.
  return (
    <Card
      title={`${checklist.resolvedCount} of ${COST_CATEGORIES.length} categories checked`}
      style={{ backgroundColor: liveSoft }}
    >
      <Line>
        {checklist.complete
          ? "All cost categories explicitly checked locally."
          : "Costs incomplete · Review the missing categories."}
      </Line>
      <Line>{`${margin} A checked category does not mean paid, and does not settle unallocated fuel.`}</Line>
    </Card>
  );
}

/**
 * A stale category is one whose costs changed after its review. Its title then says "Review again"
 * in place of the state, while the earlier decision stays on the card with its reason, time and
 * author. That way the reader sees what was decided before and that it no longer counts. Pending
 * claims appear as a number beside the approved amount, not as money.
 */
function CategoryCard({ costs }: { costs: ChecklistCategory }) {
  const { liveText } = useRoles();
  const { category, state, stale, decision, approvedCentavos, pendingCount } = costs;
  return (
    <Card title={`${costCategoryLabels[category]} · ${stale ? "Review again" : coverageLabels[state]}`}>
      <AmountLine label="Approved " after={` · ${pendingCount} pending claims`}>
        {formatPesos(approvedCentavos)}
      </AmountLine>
      {stale && (
        <Line strong color={liveText}>
          Costs changed since the previous review. This category is Missing until checked again.
        </Line>
      )}
      {decision ? (
        <>
          <Line>{`Last review: ${coverageLabels[decision.state]} · ${decision.reason}`}</Line>
          <Note>{`${decision.at} · ${decision.by}`}</Note>
        </>
      ) : (
        <Note>No explicit review yet. No recorded costs does not mean zero cost.</Note>
      )}
    </Card>
  );
}

/**
 * Lists reviews of all the trip's categories together, so a category reviewed twice appears twice.
 * Each line therefore names its category, and the request id serves as key because the category
 * would not be unique.
 */
function History({ reviews }: { reviews: readonly CoverageDecision[] }) {
  // Only the latest reviews are listed, and the note from the same call tells how many there are
  // in all.
  const { latest, shown } = latestOf(reviews, "saved reviews. Earlier history is retained.");
  return (
    <Card title="Checklist history">
      <Note>{shown}</Note>
      {latest.map(({ requestId, category, state, reason, at, by }) => (
        <View key={requestId}>
          <Line>{`${costCategoryLabels[category]} · ${coverageLabels[state]} · ${reason}`}</Line>
          <Note>{`${at} · ${by}`}</Note>
        </View>
      ))}
    </Card>
  );
}
