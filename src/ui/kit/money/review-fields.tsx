/*
 * Lets the office approve or reject an expense or a collection and give its reason. The kind in
 * the draft picks the wording, and together with the decision it settles whether a tick is asked
 * for. The fields stand apart from the card, so that another screen can place them in a frame of
 * its own. All of them read and change the same entries, and the card only adds a title and the
 * button that calls review.
 */
import { StyleSheet, View } from "react-native";
import type { ReviewDecision } from "../../../money-book/model/commands";
import { useHeldAround } from "../../frames/held-presses";
import { LiveText } from "../../frames/live-text";
import { ReceiptAction } from "../../frames/receipt-action";
import { RefusalText } from "../../frames/refusal";
import { space } from "../../theme/tokens";
import { useSnapshotPart } from "../../use-snapshot";
import type { Entries } from "../entries";
import { EntryCheck, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { NOTE } from "./entry-kinds";

/** What the office decides about an expense, or about a collection and its payment. */
export interface ReviewDraft {
  readonly kind: "review" | "review-collection";
  /**
   * Null until one of the two buttons is pressed; the live text then asks for a choice.
   */
  readonly decision: ReviewDecision | null;
  readonly note: string;
  /**
   * Asked for only when a collection is approved. An expense, or a collection that is rejected,
   * shows no tick, so the field may be missing there.
   */
  readonly verified?: boolean;
}

/**
 * Keyed by the kinds of the draft: a new kind needs its words here, or the lookups below don't
 * compile.
 */
const WORDS = {
  review: { noun: "expense", note: "Expense review note" },
  "review-collection": { noun: "collection", note: "Collection review note" },
} as const;

/** Decides what a driver reported. */
export function ReviewFields({ entries, review }: { entries: Entries<ReviewDraft>; review(): void }) {
  // The button below isn't tied to the decision or the tick, so review can be called while the
  // decision is still null, and its handler has to expect that.
  const kind = useSnapshotPart(entries, (draft) => draft.kind);
  const { noun } = WORDS[kind];
  return (
    <FormCard title={`Review the original ${noun}`}>
      <DecisionFields entries={entries} />
      <ReceiptAction primary onPress={review}>
        {`Review ${noun} decision`}
      </ReceiptAction>
    </FormCard>
  );
}

/** The decision and its reason, without the card around them. */
export function DecisionFields({ entries }: { entries: Entries<ReviewDraft> }) {
  // The buttons of the decision appear where the one that opened this review was pressed.
  useHeldAround();
  const kind = useSnapshotPart(entries, (draft) => draft.kind);
  // Read apart from the kind, so each subscription follows one value. Typing a note changes
  // neither of them.
  const decision = useSnapshotPart(entries, (draft) => draft.decision);
  const { noun, note } = WORDS[kind];
  return (
    <>
      <View style={styles.decisions}>
        <RefusalText refusedAs="decision" />
        <ReceiptAction
          selected={decision === "approved"}
          onPress={() => entries.change({ decision: "approved" })}
        >
          {`Approve ${noun}`}
        </ReceiptAction>
        <ReceiptAction
          selected={decision === "rejected"}
          onPress={() => entries.change({ decision: "rejected" })}
        >
          {`Reject ${noun}`}
        </ReceiptAction>
      </View>
      <LiveText>{`Decision: ${decision ?? "Choose approve or reject"}`}</LiveText>
      <EntryText entries={entries} entry="note" label={note} {...NOTE} />
      {kind === "review-collection" && decision === "approved" && (
        <EntryCheck
          entries={entries}
          entry="verified"
          label="I verified payment, customer and cash custodian"
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({ decisions: { gap: space.sm } });
