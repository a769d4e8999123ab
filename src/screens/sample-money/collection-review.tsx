/*
 * Shows the office one pending report and gathers the decision on it in a review draft. The
 * decision fields write to the caller's entries through a wrapper that takes the tick back, and
 * the button follows what those entries hold. Building the command and confirming it are left to
 * the review callback.
 */
import { StyleSheet, View } from "react-native";
import type { CollectionRecord } from "../../money-book/model/records";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line } from "../../ui/frames/words";
import { resetting, type Entries } from "../../ui/kit/entries";
import { FormCard } from "../../ui/kit/form-card";
import { DecisionFields, type ReviewDraft } from "../../ui/kit/money/review-fields";
import { space } from "../../ui/theme/tokens";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { CollectionDetails } from "./collection-summaries";

/**
 * The decision starts as null and the tick as false, so the office has to make both choices
 * itself.
 */
export const emptyReviewDraft = (): ReviewDraft => ({
  kind: "review-collection",
  decision: null,
  note: "",
  verified: false,
});

export interface CollectionReviewProps {
  /** Nobody has decided it yet. */
  record: CollectionRecord;
  entries: Entries<ReviewDraft>;
  review(): void;
  back(): void;
}

/** The office decides whether a customer paid what the driver reported. */
export function CollectionReview({ record, entries, review, back }: CollectionReviewProps) {
  const { command, customer, driverId } = record;
  // Both decisions need a note with more than white space, and an approval needs the tick as well.
  // With the note "Seen", "rejected" enables the button at once, while "approved" waits until
  // verified is true. The note " " enables neither.
  const canReview = useSnapshotPart(
    entries,
    ({ decision, note, verified }) =>
      note.trim() !== "" && (decision === "rejected" || (decision === "approved" && verified === true)),
  );
  // Both texts continue the sentence "Approval links one customer receipt", so a change has to
  // read on from there.
  const linked =
    command.method === "cash" ? "and one driver cash increase" : "only; bank funds do not become driver cash";
  return (
    <FormCard title="Review original collection">
      <View style={styles.report}>
        <CollectionDetails command={command} customer={customer.label} />
        <Line>
          {`Driver: ${driverId}. Verify actual payment and who holds it. Approval links one customer receipt ${linked}.`}
        </Line>
      </View>
      {/* The tick holds for the decision and the note that it was set under. */}
      <DecisionFields entries={resetting(entries, { verified: false })} />
      <ReceiptAction primary disabled={!canReview} onPress={review}>
        Review collection decision
      </ReceiptAction>
      <ReceiptAction quiet onPress={back}>
        Back to collection queue
      </ReceiptAction>
    </FormCard>
  );
}

const styles = StyleSheet.create({ report: { gap: space.sm } });
