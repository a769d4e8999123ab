/*
 * Names the rows that one trip's views need, and builds a small money book from them once they are
 * loaded. Both functions follow the same path: the trip's expenses, its coverage per cost
 * category, and the charge with its corrections. Apart from the head, a row that the book takes
 * must also be named by the plan.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import { COST_CATEGORIES } from "../../money-book/money";
import type { LoadedBookState, ReadPlan } from "./loaded-book-state";
import { Reads } from "./reads";

/** What a trip cost and earned: its expenses, its charge with what corrected it, and its checklist. */
export function tripPlan(tripId: string): ReadPlan {
  return (loaded) => {
    const reads = new Reads(loaded);
    for (const id of reads.children("expense", tripId)) reads.entity("expense", id);
    for (const category of COST_CATEGORIES) reads.entity("coverage-latest", `${tripId}/${category}`);
    // The key row gives the charge's id, so the charge and its corrections can be named only once
    // that row is found.
    const charged = reads.key("charge-trip", tripId);
    if (charged) {
      reads.entity("charge", charged.id);
      for (const id of reads.children("correction", charged.id)) reads.entity("correction", id);
    }
    return reads.keys;
  };
}

/** As much of the book as the views of one trip read. */
export function tripBook(loaded: LoadedBookState, tripId: string): MoneyBook {
  const { companyId, revision } = loaded.head();
  const charged = loaded.key("charge-trip", tripId);
  return {
    companyId,
    revision,
    events: [],
    records: loaded.children("expense", tripId).map((id) => loaded.entity("expense", id)!),
    ...(charged && {
      charges: [loaded.entity("charge", charged.id)!],
      chargeCorrections: loaded
        .children("correction", charged.id)
        .map((id) => loaded.entity("correction", id)!),
    }),
    coverage: COST_CATEGORIES.flatMap(
      (category) => loaded.entity("coverage-latest", `${tripId}/${category}`) ?? [],
    ),
  };
}
