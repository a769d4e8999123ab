/*
 * Sets up paged reading of a money book without a database. The controller asks the reader, which
 * projects whatever book the server object holds at that moment and cuts out the requested page.
 * The seat and the clock are returned as well, so a test can steer both.
 */
import type { MoneyBook } from "../../src/money-book/book/money-book";
import { requireFinancial } from "../../src/money-book/financial-error";
import { financialProjection, pageFinancialRows } from "../../src/money-book/projections/financial-read";
import {
  createFinancialReadController,
  type FinancialReader,
} from "../../src/requests/financial-read-controller";
import { createClock } from "../clock";
import {
  bookOf,
  cashDriver,
  chargeSource,
  customer,
  driver,
  event,
  office,
  submitExpense,
  trip,
} from "../records/money";
import { createSeat } from "./money-requests";

/** A book of so many expenses, which all wait for the office. */
export const claims = (count: number) =>
  bookOf(
    Array.from({ length: count }, (_, n) =>
      event(submitExpense({ requestId: `expense-${n}` }), n, { actor: driver, trip: trip() }),
    ),
  );

/** A member who reads a book, on a server that refuses further pages once the book has changed. */
export function openReading(book: MoneyBook, member = office) {
  const clock = createClock();
  const seat = createSeat(member);
  // A test can put another book here between two pages, since each read looks it up anew. asked
  // also counts the reads that are refused.
  const server = { book, asked: 0 };
  const lookup = {
    customer: async () => customer(),
    driver: async () => cashDriver(),
    chargeTrip: async () => chargeSource(),
  };
  const reader: FinancialReader = {
    async read(request, userId, role) {
      server.asked += 1;
      const { book: current } = server;
      // Revision 12 becomes 62 zeros and "12". The first page sends null and passes; a later one
      // sends the snapshot it got, and conflicts once the revision differs.
      const snapshot = String(current.revision).padStart(64, "0");
      requireFinancial(request.snapshot === null || request.snapshot === snapshot, "conflict");
      const { summary, rows } = await financialProjection(lookup, current, member, request);
      // Drivers aren't told the book's revision.
      const revision = role === "driver" ? null : current.revision;
      return { ...request, userId, revision, snapshot, summary, ...pageFinancialRows(rows, request) };
    },
  };
  const scope = { companyId: member.companyId, userId: member.userId };
  const controller = createFinancialReadController(scope, reader, seat, clock);
  return { clock, seat, server, reader, controller };
}
