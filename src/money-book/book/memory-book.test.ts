/*
 * These tests compare two ways of reaching a MemoryBookState: committing events one after another,
 * and loading the book that such a state gives out. Both must hold the same records and write the
 * same book, whichever folds were worked out in between. The others load books with one bad event
 * and check that the fold's error reaches the reader and that nothing of the failed attempt stays.
 */
import { expect, test } from "vitest";
import { companyEvents, stateOf } from "../../../test-support/records/big-books";
import { bookOf, cashDriver, COMPANY, event, recordDriverCash } from "../../../test-support/records/money";
import { FOLD_LETTERS } from "../folds/fold-kinds";
import type { CommandKind } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { EntityKind } from "../model/records";
import { ENTITY_KINDS } from "./book-keys";
import { PILOT_BOOK_LIMITS } from "./limits";
import { MemoryBookState } from "./memory-book";
import { stepBook } from "./money-step";

/**
 * Maps are turned into lists of pairs, so the order of the records is compared as well. Reading
 * through `all` also builds the folds that are still missing.
 */
const entitiesOf = (state: MemoryBookState) => ENTITY_KINDS.map((kind) => [kind, [...state.all(kind)]]);
/**
 * stepBook answers null for a request that the book holds already, so each event may be posted
 * once to a state.
 */
const post = (state: MemoryBookState, next: MoneyEvent) =>
  state.commit(stepBook(state, next, PILOT_BOOK_LIMITS)!);

test("a book holds the same whenever it was loaded, and whichever balances were read before the next event", () => {
  const grown = MemoryBookState.empty(COMPANY);
  for (const [place, next] of companyEvents(130).entries()) {
    // Taken before the event is posted, because a commit changes `grown` in place.
    const stored = grown.book();
    post(grown, next);
    // Bit n of `place` decides about letter n: place 0 builds nothing beforehand, place 1 the
    // first letter alone.
    const loaded = MemoryBookState.fromBook(stored);
    // At each place another combination of folds is worked out first, from none to all.
    for (const [turn, letter] of FOLD_LETTERS.entries()) if (place & (1 << turn)) loaded.ensure(letter);
    post(loaded, next);
    expect(entitiesOf(loaded)).toEqual(entitiesOf(grown));
    expect(loaded.book()).toEqual(grown.book());
  }
});

test.each<[CommandKind, EntityKind, string]>([
  ["record-opening", "opening", "Verify the original opening records"],
  ["record-refund", "refund", "Verify the actual external refund"],
  ["record-writeoff", "writeoff", "Verify the original charge and adjustment decision"],
  ["reverse-writeoff", "writeoff", "Verify the original charge and adjustment decision"],
  ["record-driver-cash", "cash-entry", "Confirm the actual cash evidence"],
  ["record-reimbursement", "reimbursement", "Verify the actual reimbursement payment"],
])("a loaded book gives no balances from a %s that no rule would let in", (kind, balance, message) => {
  const book = stateOf(companyEvents(130)).book();
  // The events of a book are frozen, so `verified` can only be overwritten in a clone.
  const events = structuredClone(book.events);
  Object.assign(events.find(({ command }) => command.kind === kind)!.command, { verified: false });
  expect(() => MemoryBookState.fromBook({ ...book, events }).all(balance)).toThrow(message);
});

test("balances that cannot be worked out leave nothing half-done: the next read starts from the first event", () => {
  const facts = { cashDriver: cashDriver() };
  const advance = event(recordDriverCash(), 0, facts);
  const broken = event(recordDriverCash({ requestId: "cash-2", amountPesos: "₱5" }), 60, facts);
  // The revision must equal the number of events, or fromBook would refuse the book before any
  // fold ran. The good advance stands first, so the fold has taken one event when the second
  // fails.
  const book = { ...bookOf([advance]), revision: 2, events: [advance, broken] };
  const state = MemoryBookState.fromBook(book);
  // A fold still marked as built or building would let the read return without an error, so
  // throwing at both reads shows that the work was begun again.
  for (const read of [() => state.all("cash-entry"), () => state.entity("driver-cash", "driver-1")]) {
    expect(read).toThrow("Use plain nonnegative pesos with at most two decimals");
  }
  expect(state.folded("C")).toBe(false);
});
