/*
 * Records what the office says about one cost category of one trip, together with the costs it was
 * said about. The check judges the command and its trip, while apply compares it with the book's
 * revision, time and costs. The stored basis is a text of those costs, and a decision goes stale
 * once the current text differs from it.
 */
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore } from "../book/book-state";
import { expenseText } from "../checks";
import { CostError, requireCost } from "../cost-error";
import { categoryCostBasisOn, conflictWithCosts, COVERAGE_STATES } from "../costs/cost-attribution";
import { expenseId } from "../identifier";
import type { SetCoverage } from "../model/commands";
import type { CoverageDecision } from "../model/records";
import { COST_CATEGORIES } from "../money";
import { isTripOf } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

export const setCoverage: CommandRule<SetCoverage> = {
  capacity: "coverage",

  check(state, { command, trip }) {
    expenseId(command.tripId);
    expenseText(command.reason, "Checklist reason");
    requireCost(
      COST_CATEGORIES.includes(command.category) && COVERAGE_STATES.includes(command.state),
      "Choose a valid checklist category and status.",
    );
    // Zero is allowed, because the first decision may be made on an empty book.
    requireCost(isWhole(command.expectedRevision, 0), "Invalid checklist revision");
    requireCost(
      isTripOf(trip, command.tripId, companyOf(state)),
      "Checklist trip unavailable in this company",
    );
  },

  apply(state, { actor, command, at }) {
    const head = state.head();
    requireCost(
      head.revision === command.expectedRevision,
      "Costs changed. Read local records before confirming the checklist.",
    );
    requireCost(notBefore(head.maxAt, at), "Checklist cannot precede its cost evidence");

    const costs = categoryCostBasisOn(state, command.tripId, command.category);
    const conflict = conflictWithCosts(command.state, costs);
    if (conflict) throw new CostError(conflict, undefined, "state");
    const place = `${command.tripId}/${command.category}`;
    // With no earlier decision, the state below differs from undefined and the basis isn't read.
    // Otherwise the same state may be recorded again only after the costs have changed.
    const latest = state.entity("coverage-latest", place);
    requireCost(
      latest?.state !== command.state || latest.basis !== costs.basis,
      "This checklist status is already recorded for the current costs.",
      "state",
    );

    const decision: CoverageDecision = {
      tripId: command.tripId,
      category: command.category,
      state: command.state,
      reason: command.reason,
      requestId: command.requestId,
      by: actor.userId,
      at,
      basis: costs.basis,
    };
    // Each decision stays under its own request id, while the entry by trip and category is
    // replaced by the next one. The repeat test above reads only that latest entry.
    state.put("coverage", decision.requestId, decision);
    state.put("coverage-latest", place, decision);
  },

  signature: ({ actor, command }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.tripId,
      command.category,
      command.state,
      command.reason,
      command.expectedRevision,
    ]),
};
