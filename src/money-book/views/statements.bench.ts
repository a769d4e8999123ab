/*
 * Measures how the time for one customer's statement grows with the book. All events but the last
 * 20 are parsed into a book, and each of those 20 is then applied before the next run is handed
 * out.
 */
import type { Benchmark } from "../../../test-support/benchmark";
import { companyEvents } from "../../../test-support/records/big-books";
import { COMPANY, customer, office } from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { PILOT_BOOK_LIMITS } from "../book/limits";
import { customerStatement } from "./statements";

const STATEMENTS = 20;

/** The statement of one of so many customers, each time after another command: nothing is known of that book yet. */
function* statements(size: number, customers: number) {
  const events = companyEvents(size, { customers, drivers: 20 });
  const known = events.slice(0, -STATEMENTS);
  const stored = { companyId: COMPANY, revision: known.length, events: known };
  let book = parseExpenseBook(stored, COMPANY, PILOT_BOOK_LIMITS);
  for (const next of events.slice(-STATEMENTS)) {
    book = applyExpenseCommand(book, next, PILOT_BOOK_LIMITS);
    // The function reads the variable when it is called, so a run must finish before the next is
    // drawn; otherwise it would see a later book.
    yield () => customerStatement(book, office, customer({ id: "customer-0" }));
  }
}

/**
 * Both runs have 9,000 events per customer, so only the book around the statement grows fourfold.
 */
export const benchmarks: Benchmark[] = [
  {
    work: "A customer's statement of 2,000 rows",
    mustHold: "linear at most: by journal position, never a search per row",
    runs: { "9,000 events": () => statements(9000, 1), "36,000 events": () => statements(36_000, 4) },
  },
];
