/*
 * Measures single commands and the checking of whole stored books at growing sizes. The generators
 * prepare a state first and then yield one function per command, so the preparation lies outside
 * those functions. Their order matters, because each command continues from the result of the one
 * before.
 */
import { again, type Benchmark } from "../../../test-support/benchmark";
import { companyEvents, FULL_BOOK, stateOf } from "../../../test-support/records/big-books";
import { COMPANY } from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "./book";
import { PILOT_BOOK_LIMITS } from "./limits";
import { handOver } from "./memory-book";
import type { MoneyBook } from "./money-book";
import { stepBook } from "./money-step";

/**
 * The same number at every size, so the runs differ only in how much the book already holds: 1,000
 * events start from 600.
 */
const COMMANDS = 400;

/** The last commands of a book of this size, each checked and committed. */
function* steps(size: number) {
  const events = companyEvents(size);
  const state = stateOf(events.slice(0, -COMMANDS));
  for (const next of events.slice(-COMMANDS)) {
    yield () => state.commit(stepBook(state, next, PILOT_BOOK_LIMITS)!);
  }
}

/** The same commands, each giving the next book. */
function* books(size: number) {
  const events = companyEvents(size);
  const state = stateOf(events.slice(0, -COMMANDS));
  let book = state.book();
  // Ties the prepared state to the first book, so that the first command needn't rebuild it from
  // the events.
  handOver(null, book, state);
  for (const next of events.slice(-COMMANDS)) {
    yield () => {
      // The result replaces `book`, since the next command has to follow this one.
      book = applyExpenseCommand(book, next, PILOT_BOOK_LIMITS);
    };
  }
}

function parsing(size: number) {
  // The trip through JSON gives plain, unfrozen data that shares nothing with the state, and is
  // done once, before the repeated part.
  const stored = JSON.parse(JSON.stringify(stateOf(companyEvents(size)).book())) as MoneyBook;
  return again(() => parseExpenseBook(stored, COMPANY, PILOT_BOOK_LIMITS));
}

/**
 * Each run is a function, so no book is built before its run is called.
 */
export const benchmarks: Benchmark[] = [
  {
    work: "A command, checked and committed",
    mustHold: "flat: at most 2 × from first to last",
    runs: {
      "1,000 events": () => steps(1000),
      "7,900 events": () => steps(7900),
      "40,000 events": () => steps(FULL_BOOK),
    },
  },
  {
    work: "A command that gives the next book",
    mustHold: "linear at most, by references alone",
    runs: {
      "1,000 events": () => books(1000),
      "7,900 events": () => books(7900),
      "40,000 events": () => books(FULL_BOOK),
    },
  },
  {
    work: "A stored book, checked from its first event",
    mustHold: "linear: about 10 ×, and a second for the last",
    runs: { "4,000 events": () => parsing(4000), "40,000 events": () => parsing(FULL_BOOK) },
  },
];
