import { isRecord, rememberFrozen } from "../../basics/records";
import { companyOf, type BookState } from "../book/book-state";
import type { MoneyBook } from "../book/money-book";
import { byCodeUnits } from "../canonical-json";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { CoverageState } from "../model/commands";
import type { ExpenseRecord } from "../model/records";
import { centavos, COST_CATEGORIES, sumCentavos, type Centavos, type CostCategory } from "../money";
import { activeFuelAllocations, fuelAllocationBalance } from "./fuel-history";

export const EXPENSE_STATUSES: readonly ExpenseRecord["status"][] = ["pending", "approved", "rejected"];
export const COVERAGE_STATES: readonly CoverageState[] = ["unknown", "complete", "not_applicable"];

/** The costs of one trip and category as they stand now. */
export interface CategoryCostBasis {
  /** Changes with every change of these costs. A checklist decision holds as long as this is the same. */
  basis: string;
  approvedCentavos: Centavos;
  pendingCount: number;
}

/** A company's expenses as far as one trip is concerned, in record order. */
export interface TripExpenses {
  /** The expenses that count against the trip, each with the amount that counts. */
  attributed: readonly ExpenseRecord[];
  /** All expenses that were submitted for the trip or ever split to it, with their whole amounts. */
  linked: readonly ExpenseRecord[];
}

type ExpenseList = Pick<MoneyBook, "companyId" | "records">;

export function attributedExpenses(book: ExpenseList, tripId: string): readonly ExpenseRecord[] {
  return tripExpenses(book, tripId).attributed;
}

export function tripExpenses(book: ExpenseList, tripId: string): TripExpenses {
  return countedFor(tripId, linkedByTrip(book).get(tripId) ?? []);
}

/** Reads only what the trip touches, so that a state over rows can load just that. */
export function categoryCostBasisOn(
  state: BookState,
  tripId: string,
  category: CostCategory,
): CategoryCostBasis {
  const linked = state.children("expense", tripId).map((id) => state.entity("expense", id)!);
  requireSoundExpenses({ companyId: companyOf(state), records: linked });
  return categoryCostBasis(countedFor(tripId, linked), category);
}

export function categoryCostBasis(
  { attributed, linked }: TripExpenses,
  category: CostCategory,
): CategoryCostBasis {
  const ofCategory = (expenses: readonly ExpenseRecord[]) =>
    expenses.filter((expense) => expense.category === category).sort((a, b) => byCodeUnits(a.id, b.id));
  const costs = ofCategory(attributed);
  return {
    basis: JSON.stringify([
      costs.map(({ id, version, status, amountCentavos }) => [id, version, status, amountCentavos]),
      ofCategory(linked).map(({ id, version }) => [id, version]),
    ]),
    approvedCentavos: sumCentavos(
      costs.filter(({ status }) => status === "approved").map(({ amountCentavos }) => amountCentavos),
    ),
    pendingCount: costs.filter(({ status }) => status === "pending").length,
  };
}

/** Why the costs don't allow a checklist status; null when they do. */
export function conflictWithCosts(
  state: CoverageState,
  { approvedCentavos, pendingCount }: Omit<CategoryCostBasis, "basis">,
): string | null {
  if (state === "unknown") return null;
  if (pendingCount > 0) return "Review pending claims before confirming this category.";
  if (state === "complete" && approvedCentavos === 0) {
    return "No approved costs recorded. Keep Missing or explicitly confirm Not applicable.";
  }
  if (state === "not_applicable" && approvedCentavos > 0) {
    return "Approved costs conflict with Not applicable.";
  }
  return null;
}

/** Checks and groups a whole book once: every trip of it is read from here. */
const linkedByTrip = rememberFrozen((book: ExpenseList) => {
  requireSoundExpenses(book);
  const byTrip = new Map<string, ExpenseRecord[]>();
  for (const expense of book.records) {
    const splitTo = (expense.fuelAllocations ?? []).map((line) => line.tripId);
    for (const tripId of new Set([expense.tripId, ...splitTo])) {
      const linked = byTrip.get(tripId);
      if (linked) linked.push(expense);
      else byTrip.set(tripId, [expense]);
    }
  }
  return byTrip;
});

function requireSoundExpenses({ companyId, records }: ExpenseList): void {
  const seen = new Set<string>();
  for (const expense of records) {
    requireCost(isRecord(expense), "Invalid expense summary source");
    expenseId(expense.id);
    expenseId(expense.tripId);
    centavos(expense.amountCentavos);
    requireCost(expense.companyId === companyId && !seen.has(expense.id), "Invalid expense summary source");
    seen.add(expense.id);
    requireCost(
      COST_CATEGORIES.includes(expense.category) && EXPENSE_STATUSES.includes(expense.status),
      "Invalid expense summary state",
    );
    if (isSplit(expense)) fuelAllocationBalance(expense);
  }
}

/**
 * Before a split, an expense counts in full against its own trip. After it only the active lines count, each
 * against its trip: an amount that isn't allocated, or was taken back, counts against none.
 */
function countedFor(tripId: string, linked: readonly ExpenseRecord[]): TripExpenses {
  const attributed = linked.flatMap((expense) => {
    if (!isSplit(expense)) return expense.tripId === tripId ? expense : [];
    const line = activeFuelAllocations(expense).find((active) => active.tripId === tripId);
    return line ? Object.freeze({ ...expense, tripId, amountCentavos: line.amountCentavos }) : [];
  });
  return { attributed, linked };
}

function isSplit({ fuelAllocations, fuelReversals }: ExpenseRecord): boolean {
  return fuelAllocations !== undefined || fuelReversals !== undefined;
}
