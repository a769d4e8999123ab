/*
 * Decides which expense claims a reader gets to see, and sums up the claims of one trip for the
 * office. The summary groups the expenses attributed to the trip by status, once over all and once
 * per category, and adds the trip's margin and whether its cost checklist is complete.
 */
import { deepFreeze } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { attributedExpenses } from "../costs/cost-attribution";
import { expenseId } from "../identifier";
import type { ExpenseRecord } from "../model/records";
import type { ActorFacts } from "../model/snapshots";
import { COST_CATEGORIES, sumCentavos, type Centavos, type CostCategory } from "../money";
import { tripCostChecklist } from "./cost-checklist";
import { tripChargeMargin, type TripChargeMargin } from "./trip-margin";

export interface StatusTotals {
  count: number;
  amountCentavos: Centavos;
}

/**
 * Keyed by the record's own statuses, so a new status won't compile until totalsByStatus handles
 * it.
 */
type TotalsByStatus = Record<ExpenseRecord["status"], StatusTotals>;

export interface CategoryTotals extends TotalsByStatus {
  category: CostCategory;
}

export interface TripExpenseSummary extends TotalsByStatus {
  companyId: string;
  tripId: string;
  recordCount: number;
  /** Only those that the trip has an expense of, be it a rejected one. */
  categories: readonly CategoryTotals[];
  /** Null for a trip that was not charged. */
  margin: TripChargeMargin | null;
  /**
   * "unknown" means that the checklist is not complete, so the totals may lack costs.
   */
  costCoverage: "complete" | "unknown";
  source: "local_expense_claims";
}

/** Drivers see their own claims, and not how the office shared their fuel among trips. */
export function visibleExpenses(book: MoneyBook, actor: ActorFacts): readonly ExpenseRecord[] {
  authorizeExpense(actor, book.companyId);
  // Other roles get the book's own list and not a copy.
  if (actor.role !== "driver") return book.records;
  // The two fuel members are left out of new objects; the records in the book keep them.
  return deepFreeze(
    book.records
      .filter((expense) => expense.authorId === actor.userId)
      .map(({ fuelAllocations: _allocations, fuelReversals: _reversals, ...expense }) => expense),
  );
}

export function summarizeTripExpenses(
  book: MoneyBook,
  actor: ActorFacts,
  tripId: string,
): TripExpenseSummary {
  authorizeExpense(actor, book.companyId, true);
  expenseId(tripId);
  const expenses = attributedExpenses(book, tripId);
  return deepFreeze({
    companyId: book.companyId,
    tripId,
    recordCount: expenses.length,
    ...totalsByStatus(expenses),
    categories: COST_CATEGORIES.flatMap((category) => {
      // A category without expenses yields an empty list, which flatMap drops. The rest keep the
      // order of COST_CATEGORIES.
      const ofCategory = expenses.filter((expense) => expense.category === category);
      return ofCategory.length > 0 ? [{ category, ...totalsByStatus(ofCategory) }] : [];
    }),
    margin: tripChargeMargin(book, actor, tripId),
    costCoverage: tripCostChecklist(book, actor, tripId).complete ? "complete" : "unknown",
    source: "local_expense_claims",
  });
}

function totalsByStatus(expenses: readonly ExpenseRecord[]): TotalsByStatus {
  const totalsOf = (status: ExpenseRecord["status"]): StatusTotals => {
    const amounts = expenses
      .filter((expense) => expense.status === status)
      .map((expense) => expense.amountCentavos);
    // A status that no expense has still gets its entry, with a count of 0.
    return { count: amounts.length, amountCentavos: sumCentavos(amounts) };
  };
  return { approved: totalsOf("approved"), pending: totalsOf("pending"), rejected: totalsOf("rejected") };
}
