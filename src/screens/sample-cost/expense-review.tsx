/*
 * Lets the office check one claim and approve or reject it, in two presses: the first sets a
 * decision in entries, the second confirms it. Note, decision and opened photos live together in
 * the ClaimReview behind entries, and the parts drawn here read from it. Approval needs a note and
 * each photo opened; rejection needs only the note. A change to the note or a photo that fails
 * takes the decision back, so what is confirmed always rests on the present note and evidence.
 * Saving is left to confirm.
 */
import { StyleSheet, View } from "react-native";
import type { ReviewDecision } from "../../money-book/model/commands";
import type { ExpenseRecord } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line, Words } from "../../ui/frames/words";
import { resetting, type Entries } from "../../ui/kit/entries";
import { EntryText } from "../../ui/kit/entry-fields";
import { FormCard } from "../../ui/kit/form-card";
import { KnownLine } from "../../ui/kit/known-records";
import { NOTE } from "../../ui/kit/money/entry-kinds";
import { useRoles } from "../../ui/theme/scheme";
import { space } from "../../ui/theme/tokens";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { ExpenseSummary } from "./expense-summary";
import { SampleEvidence } from "./sample-evidence";

/** What the office has found out about one claim so far. */
export interface ClaimReview {
  /** The claim; empty while none is reviewed. */
  reviewedId: string;
  note: string;
  /**
   * Null until the first press on approve or reject, and again whenever the ground for the
   * decision changes.
   */
  decision: ReviewDecision | null;
  /**
   * Ids of the photos that were opened successfully, each at most once.
   */
  viewedIds: readonly string[];
}

/**
 * Closing a review writes this whole value, so the note, the decision and the viewed photos go
 * together and can't carry over to the next claim.
 */
export const noReview: ClaimReview = { reviewedId: "", note: "", decision: null, viewedIds: [] };

export interface ExpenseReviewProps {
  record: ExpenseRecord;
  entries: Entries<ClaimReview>;
  disabled: boolean;
  error: string;
  confirm(): void;
}

/** The office decides one claim. */
export function ExpenseReview({ record, entries, disabled, error, confirm }: ExpenseReviewProps) {
  const { due } = useRoles();
  const decision = useSnapshotPart(entries, (review) => review.decision);
  // A note of spaces counts as blank. Editing the note also clears the decision, so the
  // confirmation can't be reached with a note that was emptied afterwards.
  const isBlank = useSnapshotPart(entries, ({ note }) => note.trim() === "");
  const viewedIds = useSnapshotPart(entries, (review) => review.viewedIds);
  const { attachments = [] } = record;
  // True for a claim without photos, since every holds on an empty list. Such a claim can be
  // approved on its note alone.
  const isSeen = attachments.every(({ id }) => viewedIds.includes(id));

  function viewed(id: string) {
    // Read at the moment of the call, not from the last render: if two photos report in between,
    // the second would otherwise overwrite the first one's id.
    const known = entries.getSnapshot().viewedIds;
    if (!known.includes(id)) entries.change({ viewedIds: [...known, id] });
  }
  // A photo that can't be opened no longer counts as seen, even if it was before. The decision
  // goes with it, a rejection too, and has to be made again.
  const invalid = (id: string) =>
    entries.change({
      viewedIds: entries.getSnapshot().viewedIds.filter((each) => each !== id),
      decision: null,
    });
  return (
    <FormCard title="Office review · Sample">
      <View style={styles.summary}>
        <ExpenseSummary record={record} showEvidence={false} />
      </View>
      <SampleEvidence photos={attachments} {...{ viewedIds, viewed, invalid }} />
      {!isSeen && (
        <Words>
          Open every supporting photo before approval. You can reject unreadable evidence with a note.
        </Words>
      )}
      <Words>
        Check the trip, amount, description and payment-source claim. This local decision does not post costs
        or move money.
      </Words>
      <EntryText
        // A decision holds for the note that it was made with.
        entries={resetting(entries, { decision: null })}
        entry="note"
        label="Review note"
        accessibilityLabel="Expense review note"
        disabled={disabled}
        {...NOTE}
      />
      <AlertText>{error}</AlertText>
      {decision ? (
        <DecisionCard
          {...{ record, entries, decision, disabled, confirm }}
          isReady={decision === "rejected" || isSeen}
        />
      ) : (
        <>
          <ReceiptAction
            primary
            disabled={disabled || isBlank || !isSeen}
            onPress={() => entries.change({ decision: "approved" })}
          >
            Approve sample
          </ReceiptAction>
          <ReceiptAction
            colors={{ text: due }}
            disabled={disabled || isBlank}
            onPress={() => entries.change({ decision: "rejected" })}
          >
            Reject sample
          </ReceiptAction>
        </>
      )}
      <ReceiptAction quiet disabled={disabled} onPress={() => entries.change(noReview)}>
        Close review
      </ReceiptAction>
    </FormCard>
  );
}

interface DecisionCardProps extends Pick<ExpenseReviewProps, "record" | "entries" | "disabled" | "confirm"> {
  decision: ReviewDecision;
  /**
   * Always true for a rejection; for an approval it is true while all photos count as seen.
   */
  isReady: boolean;
}

/**
 * The second step. It repeats amount, trip and note, so that the office sees what it is about to
 * confirm. Going back clears only the decision and keeps the note and the viewed photos.
 */
function DecisionCard({ record, entries, decision, disabled, isReady, confirm }: DecisionCardProps) {
  const { liveSoft } = useRoles();
  const note = useSnapshotPart(entries, (review) => review.note);
  const noun = decision === "approved" ? "approval" : "rejection";
  return (
    <Card title={`Confirm ${noun}?`} style={{ backgroundColor: liveSoft }}>
      <KnownLine>{`${formatPesos(record.amountCentavos)} · ${record.tripId}`}</KnownLine>
      <Line>{note}</Line>
      <ReceiptAction primary disabled={disabled || !isReady} onPress={confirm}>
        {`Confirm ${noun}`}
      </ReceiptAction>
      <ReceiptAction quiet disabled={disabled} onPress={() => entries.change({ decision: null })}>
        Back to review
      </ReceiptAction>
    </Card>
  );
}

const styles = StyleSheet.create({ summary: { gap: space.sm } });
