import type { BookState } from "../../money-book/book/book-state";
import type { MoneyBook } from "../../money-book/book/money-book";
import { COST_CATEGORIES } from "../../money-book/money";
import type { FieldMoneyPort, ReadPlan } from "../ports";

/** As much of the book as the views of one trip show: what it cost and earned, and its checklist. */
export async function readTripBook(money: FieldMoneyPort, tripId: string): Promise<MoneyBook> {
  return tripBook(await money.state(tripPlan(tripId)), tripId);
}

function tripPlan(tripId: string): ReadPlan {
  return (reads) => {
    for (const id of reads.children("expense", tripId)) reads.entity("expense", id);
    for (const category of COST_CATEGORIES) reads.entity("coverage-latest", `${tripId}/${category}`);
    const charged = reads.key("charge-trip", tripId);
    if (!charged) return;
    reads.entity("charge", charged.id);
    for (const id of reads.children("correction", charged.id)) reads.entity("correction", id);
  };
}

function tripBook(state: BookState, tripId: string): MoneyBook {
  const { companyId, revision } = state.head();
  const charged = state.key("charge-trip", tripId);
  return {
    companyId,
    revision,
    events: [],
    records: state.children("expense", tripId).map((id) => state.entity("expense", id)!),
    ...(charged && {
      charges: [state.entity("charge", charged.id)!],
      chargeCorrections: state
        .children("correction", charged.id)
        .map((id) => state.entity("correction", id)!),
    }),
    coverage: COST_CATEGORIES.flatMap(
      (category) => state.entity("coverage-latest", `${tripId}/${category}`) ?? [],
    ),
  };
}
