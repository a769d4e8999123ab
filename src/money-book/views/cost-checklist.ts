/*
 * Works out, for one trip, how far each cost category is settled. The trip's expenses give the
 * current costs of a category, and the latest coverage decision is held against them. A decision
 * made on other costs counts as stale and its category as unknown. The trip is complete once every
 * category is resolved.
 */
import { deepFreeze } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import {
  categoryCostBasis,
  conflictWithCosts,
  COVERAGE_STATES,
  tripExpenses,
} from "../costs/cost-attribution";
import { expenseId } from "../identifier";
import type { CoverageState } from "../model/commands";
import type { CoverageDecision } from "../model/records";
import type { ActorFacts } from "../model/snapshots";
import { COST_CATEGORIES, type Centavos, type CostCategory } from "../money";

export interface TripCostChecklist {
  tripId: string;
  /** One for each category, in their usual order. */
  categories: readonly ChecklistCategory[];
  complete: boolean;
  resolvedCount: number;
}

export interface ChecklistCategory {
  category: CostCategory;
  /** What the latest decision says, or "unknown" when there is none that holds. */
  state: CoverageState;
  /** The costs have changed since the latest decision. */
  stale: boolean;
  /**
   * Kept when stale, so that a reader can still see what was decided; absent when the category has
   * no decision.
   */
  decision?: CoverageDecision;
  approvedCentavos: Centavos;
  pendingCount: number;
}

/** Whether the office has accounted for every kind of cost of a trip. */
export function tripCostChecklist(
  book: Pick<MoneyBook, "companyId" | "records" | "coverage">,
  actor: ActorFacts,
  tripId: string,
): TripCostChecklist {
  authorizeExpense(actor, book.companyId, true);
  expenseId(tripId);
  const expenses = tripExpenses(book, tripId);
  const latest = new Map<CostCategory, CoverageDecision>();
  for (const decision of book.coverage ?? []) {
    // A later decision replaces an earlier one for the same category, so the order of the coverage
    // list decides which one holds.
    if (decision.tripId === tripId) latest.set(decision.category, decision);
  }

  const categories = COST_CATEGORIES.map((category): ChecklistCategory => {
    const costs = categoryCostBasis(expenses, category);
    const { approvedCentavos, pendingCount } = costs;
    const decision = latest.get(category);
    if (!decision) return { category, state: "unknown", stale: false, approvedCentavos, pendingCount };

    requireCost(COVERAGE_STATES.includes(decision.state), "Invalid saved checklist status");
    const stale = decision.basis !== costs.basis;
    // A stale decision may contradict the costs, since they changed after it. With the same basis
    // a contradiction means that the saved book is inconsistent, and the checklist stops.
    requireCost(
      stale || conflictWithCosts(decision.state, costs) === null,
      "Checklist conflicts with current cost evidence",
    );
    const state = stale ? "unknown" : decision.state;
    return { category, state, stale, decision, approvedCentavos, pendingCount };
  });
  // A decided category with one expense still pending is not resolved.
  const resolvedCount = categories.filter(
    ({ state, pendingCount }) => state !== "unknown" && pendingCount === 0,
  ).length;
  return deepFreeze({ tripId, categories, complete: resolvedCount === categories.length, resolvedCount });
}
