/*
 * Works out how far the money of each trip is accounted for, and tells which filters a result
 * matches. buildMoneyReview checks the whole trip list first, then pairs each trip's expense
 * summary with its cost checklist, both taken from the same book for the same actor.
 * matchesMoneyFilter judges a finished row by those two parts and needs no book.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ActorFacts, TripFacts } from "../../money-book/model/snapshots";
import { tripCostChecklist, type TripCostChecklist } from "../../money-book/views/cost-checklist";
import { summarizeTripExpenses, type TripExpenseSummary } from "../../money-book/views/trip-expenses";

/** One trip, and how far its money is accounted for. */
export interface MoneyReviewRow {
  tripId: string;
  summary: TripExpenseSummary;
  checklist: TripCostChecklist;
}

/**
 * A list of 50 passes; one of 51 is refused whole, not cut short.
 */
const MOST_TRIPS = 50;

/** One row for each trip, in their order. Fails for all of them when the money of one isn't sound. */
export function buildMoneyReview(
  book: MoneyBook,
  actor: ActorFacts,
  trips: readonly TripFacts[],
): readonly MoneyReviewRow[] {
  // The set drops repeated ids, so the same trip listed twice gives size 1 against length 2 and is
  // refused.
  const ids = new Set(trips.map(({ id }) => id));
  if (trips.length === 0 || trips.length > MOST_TRIPS || ids.size !== trips.length) {
    throw new Error("Invalid review trip list");
  }
  return trips.map(({ id: tripId, companyId }) => {
    // One trip of another company throws out of the map, so no rows are returned at all.
    if (companyId !== book.companyId) throw new Error("Review trip is outside this company");
    return {
      tripId,
      summary: summarizeTripExpenses(book, actor, tripId),
      checklist: tripCostChecklist(book, actor, tripId),
    };
  });
}

/**
 * MoneyFilter is derived from this list, and the labels below must name each of its members to
 * compile.
 */
export const moneyFilters = ["all", "needs_charges", "costs_incomplete", "costs_checked", "loss"] as const;
export type MoneyFilter = (typeof moneyFilters)[number];

export const moneyFilterLabels: Readonly<Record<MoneyFilter, string>> = {
  all: "All trips",
  needs_charges: "Needs charges",
  costs_incomplete: "Costs incomplete",
  costs_checked: "Costs checked",
  loss: "Recorded loss",
};

/** One trip can match several filters. */
export function matchesMoneyFilter({ summary, checklist }: MoneyReviewRow, filter: MoneyFilter): boolean {
  switch (filter) {
    case "all":
      return true;
    case "needs_charges":
      // Tests for null, not zero: a trip with a margin of exactly 0 has its charges.
      return summary.margin === null;
    case "costs_incomplete":
      return !checklist.complete;
    case "costs_checked":
      return checklist.complete;
    case "loss":
      // Null is ruled out first, since a trip without a margin has no known loss. A margin of -1
      // centavo matches, 0 doesn't.
      return summary.margin !== null && summary.margin.marginCentavos < 0;
    default:
      return false;
  }
}
