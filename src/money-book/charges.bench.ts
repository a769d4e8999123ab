/*
 * Measures how long a long chain of corrections makes two operations: stepping a book by one more
 * correction, and reading one trip's margin. Books and events are built outside the timed
 * callbacks, so only the step, or the copy and the margin read, is timed.
 */
import { bench, describe } from "vitest";
import {
  bookOf,
  chargeSource,
  correctCharges,
  event,
  office,
  owner,
  recordCharges,
} from "../../test-support/money";
import { PILOT_BOOK_LIMITS } from "./limits";
import { memoryOf } from "./memory-book";
import type { MoneyEvent } from "./model/events";
import { stepBook } from "./money-step";
import { deepFreeze } from "./records";
import { tripChargeMargin } from "./views/trip-margin";

const limits = PILOT_BOOK_LIMITS;

/** Charges in turn, then round after round of corrections over all of them. */
function corrected(charges: number, corrections: number): MoneyEvent[] {
  return Array.from({ length: charges + corrections }, (_, index) => {
    // With 2 charges and 4 corrections, index 5 is charge 1 in round 2: it corrects `request-1`
    // from version 2 at ₱102. Round 0 makes index and charge equal, which is why
    // `request-${charge}` is the charge's id later on.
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

describe("the next correction of one charge", () => {
  for (const place of [10, 1000]) {
    const events = corrected(1, place);
    // All events but the last are already in the state, so each run steps from the same point.
    const state = memoryOf(bookOf(events.slice(0, -1), limits));
    bench(`the ${place}th`, () => {
      stepBook(state, events.at(-1)!, limits);
    });
  }
});

// The spread makes a new book around the same charge objects; the clone shares no object with the
// original.
for (const [name, copy] of [
  ["a trip's margin after one more event", <Book extends object>(book: Book) => Object.freeze({ ...book })],
  [
    "a trip's margin in a book just read",
    <Book extends object>(book: Book) => deepFreeze(structuredClone(book)),
  ],
] as const) {
  describe(name, () => {
    for (const charges of [50, 500]) {
      const book = bookOf(corrected(charges, 2 * charges), limits);
      bench(`${charges} charges, ${2 * charges} corrections`, () => {
        tripChargeMargin(copy(book), office, "trip-1");
      });
    }
  });
}
