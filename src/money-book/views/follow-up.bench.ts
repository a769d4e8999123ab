/*
 * Measures how the follow-up list grows with the number of events and with the number of people.
 * Each run gets a book that is one command further than the one before, so results remembered for
 * an earlier book can't help it.
 */
import type { Benchmark } from "../../../test-support/benchmark";
import { companyEvents } from "../../../test-support/records/big-books";
import { cashDriver, COMPANY, customer, office } from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { PILOT_BOOK_LIMITS } from "../book/limits";
import { historicalFinancialFollowUp } from "./follow-up";

const LISTS = 20;

/**
 * Each run lists so many customers and as many drivers after one more command, when nothing is remembered for
 * the book yet.
 */
function* lists(size: number, people: number) {
  const events = companyEvents(size, { customers: people, drivers: people });
  // Of 4000 events, 3980 are parsed at once, and the last 20 are applied one by one, with a run
  // after each.
  const known = events.slice(0, -LISTS);
  const stored = { companyId: COMPANY, revision: known.length, events: known };
  const customers = Array.from({ length: people }, (_, index) => customer({ id: `customer-${index}` }));
  const drivers = Array.from({ length: people }, (_, index) => cashDriver({ id: `driver-${index}` }));
  let book = parseExpenseBook(stored, COMPANY, PILOT_BOOK_LIMITS);
  for (const next of events.slice(-LISTS)) {
    book = applyExpenseCommand(book, next, PILOT_BOOK_LIMITS);
    // Parsing and applying happen outside the returned function, which does nothing but make the
    // list.
    yield () => historicalFinancialFollowUp(book, office, customers, drivers, PILOT_BOOK_LIMITS);
  }
}

/**
 * Nine times the events should take about nine times as long; twenty times the people should
 * change little.
 */
export const benchmarks: Benchmark[] = [
  {
    work: "The follow-up list of 50 customers and 50 drivers",
    mustHold: "linear: about 9 ×",
    runs: { "4,000 events": () => lists(4000, 50), "36,000 events": () => lists(36_000, 50) },
  },
  {
    work: "The follow-up list in a book of 36,000 events",
    mustHold: "nearly flat: it follows the events, not events times people",
    runs: {
      "5 customers, 5 drivers": () => lists(36_000, 5),
      "100 customers, 100 drivers": () => lists(36_000, 100),
    },
  },
];
