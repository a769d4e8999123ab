/*
 * Turns a reviewer's entries into the command that decides an expense claim or a collection. Both
 * builds run their checks in order and stop at the first that fails, so the form gets one sentence
 * at a time. The command carries the version of the record that was read.
 */
import { expenseText } from "../../money-book/checks";
import type { ReviewDecision } from "../../money-book/model/commands";
import { actionCheck, sourceOf, type ActionForm } from "./action-form";

export interface ReviewFields {
  decision: ReviewDecision | null;
  note: string;
}

export interface CollectionReviewFields extends ReviewFields {
  verified: boolean;
}

export const expenseReviewAction: ActionForm<"review", ReviewFields> = {
  empty: { decision: null, note: "" },

  build({ decision, note }, facts) {
    const { viewedIds, context } = facts;
    const { expense } = sourceOf(facts, "expense");
    requireDecision(decision);
    expenseText(note, "Review note");
    const photoIds = context.attachments.map(({ id }) => id);
    // An opened photo that is no longer attached stops even a rejection, because its id would go
    // into the command.
    actionCheck(
      viewedIds.every((id) => photoIds.includes(id)),
      "Supporting photos changed. Open them again.",
      "photos",
    );
    // With photos a and b and only a opened, a rejection passes and an approval doesn't. A claim
    // without photos passes too: `every` is true of an empty list.
    actionCheck(
      decision === "rejected" || photoIds.every((id) => viewedIds.includes(id)),
      "Open every supporting photo before approval.",
      "photos",
    );
    const command = { expenseId: expense.id, expectedVersion: expense.version, decision, note };
    return { command: viewedIds.length > 0 ? { ...command, viewedAttachmentIds: viewedIds } : command };
  },
};

export const collectionReviewAction: ActionForm<"review-collection", CollectionReviewFields> = {
  empty: { decision: null, note: "", verified: false },

  build({ decision, note, verified }, facts) {
    const { source, revision } = sourceOf(facts, "collection");
    requireDecision(decision);
    expenseText(note, "Collection review note");
    actionCheck(
      decision === "rejected" || verified,
      "Verify payment, customer and cash custodian first.",
      "verified",
    );
    return {
      command: {
        collectionId: source.id,
        expectedVersion: source.version,
        expectedRevision: revision,
        decision,
        note,
        verified,
      },
    };
  },
};

/**
 * The assertion narrows the type, so the commands built after it can't hold null.
 */
function requireDecision(decision: ReviewDecision | null): asserts decision is ReviewDecision {
  actionCheck(decision, "Choose approval or rejection.", "decision");
}
