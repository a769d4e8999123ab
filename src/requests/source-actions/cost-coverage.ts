/*
 * Turns a user's statement about one cost category of a trip into a command. The category is
 * looked up in the trip's checklist, and the state is then held against the pending claims and
 * approved costs found there. The first check that fails decides which sentence the user sees.
 */
import { expenseText } from "../../money-book/checks";
import type { CoverageState } from "../../money-book/model/commands";
import type { CostCategory } from "../../money-book/money";
import { actionCheck, sourceOf, type ActionForm } from "./action-form";

export interface CoverageFields {
  category: CostCategory | null;
  state: CoverageState;
  reason: string;
}

export const coverageAction: ActionForm<"set-coverage", CoverageFields> = {
  empty: { category: null, state: "unknown", reason: "" },

  build({ category, state, reason }, facts) {
    const { checklist, revision } = sourceOf(facts, "trip");
    // The empty form's null category matches no entry, so the next check refuses it.
    const entry = checklist.categories.find((each) => each.category === category);
    actionCheck(entry, "Choose a cost category.", "category");
    expenseText(reason, "Review reason");
    actionCheck(
      state === "unknown" || entry.pendingCount === 0,
      "Review pending claims before confirming this category.",
      "state",
    );
    actionCheck(
      state !== "complete" || entry.approvedCentavos > 0,
      "No approved costs are recorded for this category.",
      "state",
    );
    actionCheck(
      state !== "not_applicable" || entry.approvedCentavos === 0,
      "Approved costs conflict with Not applicable.",
      "state",
    );
    // The same state may be recorded again once the entry is stale or if it has no reason yet. A
    // new reason alone is not enough.
    actionCheck(
      state !== entry.state || entry.stale || entry.reason === null,
      "This status is already recorded for the current costs.",
      "state",
    );
    return {
      command: {
        tripId: checklist.id,
        category: entry.category,
        state,
        reason,
        expectedRevision: revision,
      },
    };
  },
};
