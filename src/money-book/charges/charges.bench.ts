import { again, type Benchmark } from "../../../test-support/benchmark";
import {
  bookOf,
  chargeSource,
  correctCharges,
  event,
  office,
  owner,
  recordCharges,
} from "../../../test-support/records/money";
import { deepFreeze } from "../../basics/records";
import { PILOT_BOOK_LIMITS } from "../book/limits";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { stepBook } from "../book/money-step";
import type { MoneyEvent } from "../model/events";
import { tripChargeMargin } from "../views/trip-margin";

/** Each trip is charged, and then all charges are corrected, round after round. */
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

function chargedBook(charges: number): MoneyBook {
  return bookOf(corrected(charges, 2 * charges), PILOT_BOOK_LIMITS);
}

/**
 * Each run has a new book with the same charges: what was remembered for a charge is still there, what was
 * remembered for the book isn't.
 */
function* marginsInNextBooks(charges: number) {
  const book = chargedBook(charges);
  for (;;) {
    const next = Object.freeze({ ...book });
    yield () => tripChargeMargin(next, office, "trip-1");
  }
}

/** Each run has books that were just read from storage: nothing is remembered, not even for their charges. */
function* marginsInReadBooks(books: number, charges: number) {
  const book = chargedBook(charges);
  for (;;) {
    const read = Array.from({ length: books }, () => deepFreeze(structuredClone(book)));
    yield () => read.map((each) => tripChargeMargin(each, office, "trip-1"));
  }
}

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
      "50 charges, 100 corrections": () => marginsInNextBooks(50),
      "500 charges, 1,000 corrections": () => marginsInNextBooks(500),
    },
  },
  {
    // Both runs have as many charges in all. A single small book would fit into the processor's cache, and
    // look too fast.
    work: "A trip's margin in books just read, of 500 charges and 1,000 corrections in all",
    mustHold: "linear: one large book takes no longer than ten small ones",
    runs: {
      "10 books": () => marginsInReadBooks(10, 50),
      "1 book": () => marginsInReadBooks(1, 500),
    },
  },
];
