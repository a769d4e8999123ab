/*
 * Builds the statement of a customer or a driver: the figures as they stand now and the rows
 * behind them. The reader is checked first, then the book is validated, and the records are mapped
 * to rows, oldest first. The functions that return StatementData stop there with all rows; those
 * that return a Statement go on to cut out one page by date, newest first. The figures come from
 * the whole settlement or cash position, so a range of dates never changes them.
 */
import { hasDateForm, isCalendarDate } from "../../basics/dates";
import { deepFreeze } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { validatedBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../model/snapshots";
import { subtractCentavos, type Centavos } from "../money";
import { validateCashDriver, validateReceiptCustomer } from "../subjects";
import { historicalCustomerSettlement, settlementOf, type CustomerSettlement } from "./customer-settlement";
import { driverCashBalance, type DriverCashPosition } from "./driver-cash";
import { pageCount, pageOf, rowsBetween } from "./posted-rows";
import { receiptSettlement } from "./settlement";
import { customerRows, driverRow, type StatementRow } from "./statement-rows";

/**
 * Which rows to show: the business dates from and to, both included, and the page, from 0. Without a date
 * that side is open.
 */
export interface StatementRange {
  /**
   * An empty string counts as no date, for this side and the other.
   */
  from?: string;
  to?: string;
  page?: number;
}

export interface StatementHistory {
  rows: readonly StatementRow[];
  /**
   * The page that is really shown, which is lower than the one asked for when that lies past the
   * end.
   */
  page: number;
  /**
   * At least 1, even when no row matches.
   */
  pages: number;
  /** The rows within the dates. */
  matching: number;
  /**
   * All rows of the statement, whatever the dates.
   */
  total: number;
  from: string | null;
  to: string | null;
}

export interface CustomerTotals extends Pick<
  CustomerSettlement,
  | "writtenOff"
  | "openingDebt"
  | "openingDeposit"
  | "openingCredit"
  | "creditAvailable"
  | "cashAvailable"
  | "received"
  | "applied"
  | "outstanding"
  | "unapplied"
  | "refunded"
> {
  /** The charges of trips, without the opening debt. */
  charges: Centavos;
}

export interface DriverTotals {
  opening: Centavos;
  balance: Centavos;
  advances: Centavos;
  collections: Centavos;
  expenses: Centavos;
  handovers: Centavos;
  /**
   * This and the next are numbers of entries and not amounts.
   */
  unresolvedCounts: number;
  unverifiedExpenses: number;
}

/** The customer's or driver's figures now, and all rows that led to them, oldest first. */
export interface StatementData<Totals> {
  current: Totals;
  rows: readonly StatementRow[];
}

export interface Statement<Totals> {
  current: Totals;
  history: StatementHistory;
}

export function customerStatement(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
  range: StatementRange = {},
): Statement<CustomerTotals> {
  const { current, rows } = customerStatementData(book, actor, customer);
  return { current, history: statementHistory(rows, range) };
}

export function driverStatement(
  book: MoneyBook,
  actor: ActorFacts,
  driver: DriverFacts,
  range: StatementRange = {},
): Statement<DriverTotals> {
  const { current, rows } = driverStatementData(book, actor, driver);
  return { current, history: statementHistory(rows, range) };
}

export function customerStatementData(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
): StatementData<CustomerTotals> {
  authorizeExpense(actor, book.companyId, true);
  // This check is what sets the function apart from the historical one, which also accepts a
  // customer who is no longer active.
  validateReceiptCustomer(customer, book.companyId);
  return historicalCustomerStatementData(book, actor, customer);
}

/** The statement's figures and rows of a customer, who may have left. */
export function historicalCustomerStatementData(
  book: MoneyBook,
  actor: ActorFacts,
  customer: Pick<CustomerFacts, "id" | "companyId">,
): StatementData<CustomerTotals> {
  // Checked here as well, because callers can come here directly. The last argument demands an
  // office role, so a driver is refused.
  authorizeExpense(actor, book.companyId, true);
  const valid = validatedBook(book, actor.companyId);
  const settlement = historicalCustomerSettlement(valid, actor, customer);
  return deepFreeze({ current: customerTotals(settlement), rows: customerStatementRows(valid, customer.id) });
}

/** All rows of a customer, oldest first. The caller must have checked who reads it. */
export function customerStatementRows(book: MoneyBook, customerId: string): readonly StatementRow[] {
  const settlement = settlementOf(receiptSettlement(book), { id: customerId });
  const { openingDebt: debt, openingDeposit: deposit, openingCredit: credit } = settlement;
  const state = memoryOf(book);
  const charges = (book.charges ?? []).filter((charge) => charge.source.customer.id === customerId);
  // A correction is matched through its charge, so the customer's charge ids are gathered first.
  // The set avoids a search through the charges for each correction.
  const chargeIds = new Set(charges.map((charge) => charge.id));

  // The book's charges, corrections, receipts and openings are those of the whole company and are
  // filtered here, while the settlement's lists are already narrowed to this customer. The opening
  // amounts are taken from the settlement too, and the opening event supplies only the date,
  // reference and author.
  const rows = [
    ...charges.map(customerRows.charge),
    ...(book.chargeCorrections ?? [])
      .filter((correction) => chargeIds.has(correction.chargeId))
      .map(customerRows.correction),
    ...(book.customerReceipts ?? [])
      .filter((receipt) => receipt.customer.id === customerId)
      .map(customerRows.receipt),
    ...settlement.applications.map(customerRows.application),
    ...settlement.releases.map(customerRows.release),
    ...settlement.refunds.map(customerRows.refund),
    ...state
      .openings()
      .filter(({ command }) => command.target === "customer" && command.customerId === customerId)
      .flatMap((opening) => customerRows.opening(opening, { debt, deposit, credit })),
    ...settlement.writeOffs.map(customerRows.adjustment),
    ...settlement.writeOffReversals.map(customerRows.adjustment),
  ];
  // Sorting keeps the order of rows that came from one event: a correction stays before the money that it gave back.
  const placeOf = (row: StatementRow) => state.event(row.sourceId)!.index;
  // Sorts in place, which is fine for an array made just above. A sourceId that the journal
  // doesn't know would throw here. In one case a correction and its two releases all have the
  // correction's sourceId, so they compare as equal and keep the order of the lists above.
  return rows.sort((a, b) => placeOf(a) - placeOf(b));
}

export function driverStatementData(
  book: MoneyBook,
  actor: ActorFacts,
  driver: DriverFacts,
): StatementData<DriverTotals> {
  // Without the last argument drivers are let in as well; the role check below then holds them to
  // their own statement.
  authorizeExpense(actor, book.companyId);
  validateCashDriver(driver, book.companyId);
  requireCost(
    actor.role !== "driver" || actor.userId === driver.id,
    "Only your own driver statement is available.",
  );
  const position = driverCashBalance(validatedBook(book, actor.companyId), actor, driver);
  // The entries are not sorted here: they must already come oldest first, as statementHistory
  // expects.
  return deepFreeze({ current: driverTotals(position), rows: position.entries.map(driverRow) });
}

/** One page of a statement, newest first. A page past the end shows the last. */
export function statementHistory(rows: readonly StatementRow[], range: StatementRange): StatementHistory {
  // Must come first, since the filter and the page arithmetic below rely on well-formed dates and
  // a whole page number.
  validateStatementRange(range);
  // Uses || and not ??, so that an empty string becomes null too and leaves this side open.
  const from = range.from || null;
  const to = range.to || null;
  const matching = rowsBetween(rows, from, to);
  const pages = pageCount(matching.length);
  // For 45 matching rows there are 3 pages, so asking for page 5 gives page 2. Without matches
  // there is still one page, which keeps the result at 0 and not -1.
  const page = Math.min(range.page ?? 0, pages - 1);
  return deepFreeze({
    rows: pageOf(matching, page),
    page,
    pages,
    matching: matching.length,
    total: rows.length,
    from,
    to,
  });
}

export function validateStatementRange({ from, to, page }: StatementRange): void {
  for (const date of [from, to]) {
    // Only undefined and the empty string are skipped. A null that got past the types goes on to
    // the next check and is refused.
    if (date === undefined || date === "") continue;
    // The form is checked before the calendar, so each mistake gets its own message: 2027-02-29
    // has the right form but is no day of that year.
    requireCost(hasDateForm(date), "Use YYYY-MM-DD for statement dates.");
    requireCost(isCalendarDate(date), "Enter a valid calendar date.");
  }
  // Dates in this form sort as text in the order of the calendar, so comparing strings is enough.
  // Equal dates are allowed and select a single day.
  requireCost(!from || !to || from <= to, "Start date must be on or before end date.");
  // Refuses -1 and 1.5 but not a page past the end, as the number of pages isn't known here.
  requireCost(page === undefined || isWhole(page, 0), "Invalid statement page.");
}

/**
 * The settlement's total charges include the opening debt, so it is taken off here: 80,000 less
 * 50,000 leaves 30,000 for trips. The outstanding amount is passed on as it is and still includes
 * that debt.
 */
export function customerTotals(settlement: CustomerSettlement): CustomerTotals {
  return {
    writtenOff: settlement.writtenOff,
    openingDebt: settlement.openingDebt,
    openingDeposit: settlement.openingDeposit,
    openingCredit: settlement.openingCredit,
    creditAvailable: settlement.creditAvailable,
    cashAvailable: settlement.cashAvailable,
    charges: subtractCentavos(settlement.totalCharges, settlement.openingDebt),
    received: settlement.received,
    applied: settlement.applied,
    outstanding: settlement.outstanding,
    unapplied: settlement.unapplied,
    refunded: settlement.refunded,
  };
}

export function driverTotals(position: DriverCashPosition): DriverTotals {
  const { opening, balance, advances, collections, expenses, handovers } = position;
  return {
    opening,
    balance,
    advances,
    collections,
    expenses,
    handovers,
    unresolvedCounts: position.discrepancies.length,
    unverifiedExpenses: position.unverifiedExpenses.length,
  };
}
