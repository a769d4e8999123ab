import { again, type Benchmark } from "../../../test-support/benchmark";
import {
  bookOf,
  chargeSource,
  correctCharges,
  event,
  office,
  owner,
  recordCharges,
} from "../../../test-support/money";
import { deepFreeze } from "../../basics/records";
import { PILOT_BOOK_LIMITS } from "../book/limits";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { stepBook } from "../book/money-step";
import type { MoneyEvent } from "../model/events";
import { tripChargeMargin } from "../views/trip-margin";

/** Charges in turn, then round after round of corrections over all of them. */
function corrected(charges: number, corrections: number): MoneyEvent[] {
  return Array.from({ length: charges + corrections }, (_, index) => {
    const charge = index % charges;
    const round = Math.floor(index / charges);
    const facts = { actor: owner, chargeTrip: chargeSource({ id: `trip-${charge}` }) };
    const common = {
      requestId: `request-${index}`,
      tripId: `trip-${charge}`,
      expectedRevision: index,
      rates: recordCharges().rates.map((rate) => ({ ...rate, ratePesos: `${100 + round}` })),
    };
    return round === 0
      ? event(recordCharges(common), index, facts)
      : event(
          correctCharges({ ...common, chargeId: `request-${charge}`, expectedVersion: round }),
          index,
          facts,
        );
  });
}

function correction(place: number) {
  const events = corrected(1, place);
  const state = memoryOf(bookOf(events.slice(0, -1), PILOT_BOOK_LIMITS));
  return again(() => stepBook(state, events.at(-1)!, PILOT_BOOK_LIMITS));
}

/** A trip's margin, each time in another copy of the book: nothing is known of it yet. */
function* margins(charges: number, copy: (book: MoneyBook) => MoneyBook) {
  const book = bookOf(corrected(charges, 2 * charges), PILOT_BOOK_LIMITS);
  for (;;) {
    const fresh = copy(book);
    yield () => tripChargeMargin(fresh, office, "trip-1");
  }
}

const nextBook = (book: MoneyBook) => Object.freeze({ ...book });
const readBook = (book: MoneyBook) => deepFreeze(structuredClone(book));

export const benchmarks: Benchmark[] = [
  {
    work: "The next correction of one charge",
    mustHold: "no square growth: far below 100 ×",
    runs: { "the 10th": () => correction(10), "the 1,000th": () => correction(1000) },
  },
  {
    work: "A trip's margin after one more event",
    mustHold: "linear at most: 10 ×",
    runs: {
      "50 charges, 100 corrections": () => margins(50, nextBook),
      "500 charges, 1,000 corrections": () => margins(500, nextBook),
    },
  },
  {
    work: "A trip's margin in a book just read",
    mustHold: "linear: 10 ×",
    runs: {
      "50 charges, 100 corrections": () => margins(50, readBook),
      "500 charges, 1,000 corrections": () => margins(500, readBook),
    },
  },
];
