/*
 * Answers the money port's questions from one book and its admission links, both already in
 * memory. Nothing is read later, so all answers belong to the same revision. A history view looks
 * up its rows in one table of functions, and its summary either in a second table or by counting
 * the statuses of those rows.
 */
import type { AdmissionLink } from "../../field-protocol/admission";
import { memoryOf } from "../../money-book/book/memory-book";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { FinancialReadRow, FinancialSummaries } from "../../money-book/messages/financial-read";
import {
  collectionReadRow,
  expenseReadRow,
  reimbursementReadRow,
  statementRow,
  statusCounts,
} from "../../money-book/projections/read-rows";
import { settlementOf } from "../../money-book/views/customer-settlement";
import { cashEntriesOf, driverCashPosition } from "../../money-book/views/driver-cash";
import { followUpRequiredIds } from "../../money-book/views/follow-up";
import { reimbursementPayables } from "../../money-book/views/reimbursements";
import { receiptSettlement } from "../../money-book/views/settlement";
import { driverRow } from "../../money-book/views/statement-rows";
import { customerStatementRows, customerTotals, driverTotals } from "../../money-book/views/statements";
import {
  ALL_DRIVERS,
  type FieldMoneyPort,
  type HistoryView,
  type SummaryLookup,
  type SummaryView,
} from "../ports";

/** The money of a company whose book was read whole. */
export function documentMoney(book: MoneyBook, links: readonly AdmissionLink[]): FieldMoneyPort {
  // Built once and shared by the event lookup and the state.
  const records = memoryOf(book);
  const summaryOf: SummaryLookup = (view, subject) => SUMMARIES[view](book, subject);
  return {
    companyId: book.companyId,
    revision: book.revision,
    event: async (requestId) => records.event(requestId),
    // Searches the list from its start for the id on the chosen side, and gives null when no link
    // has it.
    link: async (by, id) =>
      links.find((link) => (by === "source" ? link.sourceId : link.bookId) === id) ?? null,
    links: async () => links,
    state: async () => records,
    async history(view, subject) {
      // Expenses and collections have no entry among the summaries, so theirs is counted from the
      // rows just made. The other views compute their totals from the book, apart from the rows.
      // The mark holds the same summary and rows.
      const rows = ROWS[view](book, subject);
      const summary =
        view === "expenses" || view === "collections" ? statusCounts(rows) : summaryOf(view, subject);
      return { summary, rows, mark: { summary, rows } };
    },
    summaries: async () => summaryOf,
    subjects: async () => followUpRequiredIds(book),
    driverLabel: async (driverId) => lastLabelOf(book, driverId),
    whole: async () => book,
  };
}

/**
 * The mapped type ties each view to its own shape of summary, so a view without a function, or
 * with the wrong totals, does not compile.
 */
const SUMMARIES: {
  readonly [View in SummaryView]: (book: MoneyBook, subject: string) => FinancialSummaries[View];
} = {
  customer: (book, id) => customerTotals(settlementOf(receiptSettlement(book), { id })),
  driver: (book, id) => driverTotals(driverCashPosition(book, id)),
  reimbursements(book, id) {
    // Takes the three totals only; the entries from the same calculation become the rows of the
    // history.
    const { approved, reimbursed, payable } = reimbursementPayables(book, id);
    return { approved, reimbursed, payable };
  },
};

const ROWS: Readonly<Record<HistoryView, (book: MoneyBook, subject: string) => readonly FinancialReadRow[]>> =
  {
    customer: (book, id) => customerStatementRows(book, id).map(statementRow),
    driver: (book, id) => cashEntriesOf(book, id).map((entry) => statementRow(driverRow(entry))),
    reimbursements: (book, id) => reimbursementPayables(book, id).entries.map(reimbursementReadRow),
    expenses: ({ records }, driverId) =>
      records.filter(({ authorId }) => isOf(authorId, driverId)).map(expenseReadRow),
    // A book may lack the list of collections, which then counts as empty.
    collections: ({ collections = [] }, id) =>
      collections.filter(({ driverId }) => isOf(driverId, id)).map(collectionReadRow),
  };

/**
 * The subject for all drivers lets every record through. Only expenses and collections are
 * filtered here; the other views hand the subject on as an id.
 */
function isOf(personId: string, subject: string): boolean {
  return subject === ALL_DRIVERS || subject === personId;
}

/** Drivers' own reports of collections are passed over: in them all drivers have the same label. */
function lastLabelOf({ companyId, events }: MoneyBook, driverId: string): string | null {
  // Searches from the newest event back, so a later label wins: if events 3 and 8 name the driver
  // differently, the label of event 8 is given. An event naming a driver of another company does
  // not count, even when the id is equal.
  const named = events.findLast(
    ({ command, cashDriver }) =>
      command.kind !== "submit-collection" &&
      cashDriver?.id === driverId &&
      cashDriver.companyId === companyId,
  );
  // Null when no event that counts has named the driver.
  return named?.cashDriver?.label ?? null;
}
