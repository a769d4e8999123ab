/*
 * Builds a sorted, frozen list of the customers and drivers with open money. Two entry points
 * check the reader and work from a whole book; a third takes facts that were loaded elsewhere and
 * leaves that check to its caller. They all end in followUpOf, which checks the registry, calls
 * the read callback once, drops subjects with nothing open, then sorts and counts the rows.
 * factsOf supplies that callback for a whole book and works out each subject's figures only when
 * asked.
 */
import { deepFreeze, isRecord } from "../../basics/records";
import { validatedBook } from "../book/book";
import { SAMPLE_BOOK_LIMITS, type BookLimits } from "../book/limits";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense, expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import { isEventOf } from "../model/events";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../model/snapshots";
import type { Centavos } from "../money";
import { validateCashDriver, validateReceiptCustomer } from "../subjects";
import { historicalCustomerSettlement, type CustomerSettlement } from "./customer-settlement";
import { driverCashLedger, historicalDriverCashBalance } from "./driver-cash";
import { reimbursementPayables } from "./reimbursements";

/** The customers and drivers whose money still needs somebody's attention, the most urgent first. */
export interface FollowUpList<Row extends FollowUpRow = FollowUpRow> {
  rows: readonly Row[];
  /** Collections that wait for the office's review. */
  pendingCollections: number;
  /** How many rows each filter shows. */
  counts: Readonly<Record<FollowUpFilter, number>>;
}

/**
 * Told apart by kind, which the filters and the urgency check before they read a figure.
 */
export type FollowUpRow = CustomerFollowUp | DriverFollowUp;
/** A row that also says whether its customer or driver is still active. */
export type HistoricalFollowUpRow = FollowUpRow & { active: boolean };

export interface CustomerFollowUp extends CustomerFigures {
  kind: "customer";
  id: string;
  label: string;
}

export interface DriverFollowUp extends DriverFigures {
  kind: "driver";
  id: string;
  label: string;
}

/**
 * The first two figures decide whether a customer is listed at all; the two available ones are
 * only shown.
 */
type CustomerFigures = Pick<
  CustomerSettlement,
  "outstanding" | "unapplied" | "cashAvailable" | "creditAvailable"
>;

interface DriverFigures {
  /** May be negative. */
  cash: Centavos;
  /** Cash counts that differed from what was tracked. */
  differences: number;
  /** Expenses from company funds that no driver cash has paid yet. */
  unverified: number;
  /**
   * What reimbursementPayables says is payable to this driver.
   */
  personalPayable: Centavos;
}

/** A customer or driver by name: a book holds ids alone. */
export interface RegisteredSubject {
  id: string;
  companyId: string;
  label: string;
  active: boolean;
}

/** What the list is made from, wherever the book is stored. */
export interface FollowUpFacts {
  /**
   * Each of these ids must be in the registry, or followUpOf refuses to make a list.
   */
  required: RequiredSubjects;
  pendingCollections: number;
  /**
   * Asked once for each registered customer, also for those who have no money records. The result
   * may carry more fields than these; followUpOf copies only the ones it names.
   */
  customer(customer: RegisteredSubject): CustomerFigures;
  driver(driver: RegisteredSubject): DriverFigures;
}

/** The ids of all customers and drivers that the book has money records of. */
export interface RequiredSubjects {
  customers: readonly string[];
  drivers: readonly string[];
}

/**
 * One row can match several filters, so the counts may add up to more than the number of rows. A
 * driver with cash of -500 and two differences counts under all, cash and differences.
 */
const FILTERS = {
  all: () => true,
  outstanding: (row: FollowUpRow) => row.kind === "customer" && row.outstanding > 0,
  unapplied: (row: FollowUpRow) => row.kind === "customer" && row.unapplied > 0,
  // Compares with zero rather than asking for more than zero, because a negative balance needs
  // attention as well.
  cash: (row: FollowUpRow) => row.kind === "driver" && row.cash !== 0,
  differences: (row: FollowUpRow) => row.kind === "driver" && row.differences > 0,
  unverified: (row: FollowUpRow) => row.kind === "driver" && row.unverified > 0,
  payables: (row: FollowUpRow) => row.kind === "driver" && row.personalPayable > 0,
};

export type FollowUpFilter = keyof typeof FILTERS;
/**
 * Keeps the order in which FILTERS is written, starting with all. The cast is needed because
 * Object.keys returns plain strings.
 */
export const followUpFilters = Object.freeze(Object.keys(FILTERS) as FollowUpFilter[]);

/**
 * followUpOf counts with this same test, so a caller that filters the rows with it gets as many as
 * counts says.
 */
export function matchesFollowUp(row: FollowUpRow, filter: FollowUpFilter): boolean {
  return FILTERS[filter](row);
}

/** The list for customers and drivers who are all active. */
export function financialFollowUp(
  book: MoneyBook,
  actor: ActorFacts,
  customers: readonly CustomerFacts[],
  drivers: readonly DriverFacts[],
  limits: BookLimits = SAMPLE_BOOK_LIMITS,
): FollowUpList {
  authorizeExpense(actor, book.companyId, true);
  // Checked at run time, so that a missing list is refused with this message instead of failing in
  // the loops below.
  requireCost(Array.isArray(customers) && Array.isArray(drivers), "Subject registry required");
  for (const customer of customers) validateReceiptCustomer(customer, book.companyId);
  for (const driver of drivers) validateCashDriver(driver, book.companyId);
  // The book is passed as a callback, so it is validated only after the registry has been found
  // free of duplicates. These rows go out without an active flag.
  return followUpOf(
    customers,
    drivers,
    () => factsOf(book, actor, limits),
    (row) => row,
  );
}

/** The list for customers and drivers of whom some may have left. */
export function historicalFinancialFollowUp(
  book: MoneyBook,
  actor: ActorFacts,
  customers: readonly RegisteredSubject[],
  drivers: readonly RegisteredSubject[],
  limits: BookLimits = SAMPLE_BOOK_LIMITS,
): FollowUpList<HistoricalFollowUpRow> {
  // Must happen here, because historicalFollowUpOf doesn't check who reads the list.
  authorizeExpense(actor, book.companyId, true);
  return historicalFollowUpOf(book.companyId, customers, drivers, () => factsOf(book, actor, limits));
}

/**
 * The same list from facts that a server has loaded without the whole book. The caller must have checked who
 * reads it.
 */
export function historicalFollowUpOf(
  companyId: string,
  customers: readonly RegisteredSubject[],
  drivers: readonly RegisteredSubject[],
  read: () => FollowUpFacts,
): FollowUpList<HistoricalFollowUpRow> {
  requireCost(Array.isArray(customers) && Array.isArray(drivers), "Subject registry required");
  // Treated as unknown so that each field is checked at run time, whatever the declared type says.
  // One bad subject refuses the whole list; it isn't skipped.
  for (const subject of [...customers, ...drivers] as unknown[]) {
    requireCost(isRecord(subject), "Subject unavailable");
    expenseId(subject["id"]);
    expenseText(subject["label"], "Subject name");
    // active must be a real boolean, since it is copied into the row as it stands.
    requireCost(
      subject["companyId"] === companyId && typeof subject["active"] === "boolean",
      "Same company subject required",
    );
  }
  return followUpOf(customers, drivers, read, (row, { active }) => ({ ...row, active }));
}

/**
 * Gathers ids from each kind of record that can give a subject a figure in the list. Sets make an
 * id that turns up in several records count once.
 */
export function followUpRequiredIds(book: MoneyBook): RequiredSubjects {
  const customers = new Set<string>();
  const drivers = new Set<string>();
  // A book may lack these lists, which then count as empty.
  const { charges = [], customerReceipts = [], collections = [] } = book;

  // A customer may have nothing but an opening balance, which stands in the events and in none of
  // the three lists.
  for (const event of book.events) {
    if (isEventOf(event, "record-opening") && event.command.target === "customer") {
      customers.add(event.command.customerId);
    }
  }
  for (const charge of charges) customers.add(charge.source.customer.id);
  for (const receipt of customerReceipts) customers.add(receipt.customer.id);
  for (const collection of collections) customers.add(collection.customer.id);

  for (const entry of driverCashLedger(book).entries) drivers.add(entry.driverId);
  // Added whatever the status of the collection, so a driver is required even while a collection
  // is still pending.
  for (const collection of collections) drivers.add(collection.driverId);
  const state = memoryOf(book);
  for (const { id, authorId, status, paymentClaim } of book.records) {
    // Office staff submit expenses, too, and don't become drivers by that.
    const isByDriver = state.event(id)?.event.actor.role === "driver";
    // An expense whose event can't be found has no role to compare and adds nobody.
    if (status === "approved" && paymentClaim !== "unpaid" && isByDriver) drivers.add(authorId);
  }
  return { customers: [...customers], drivers: [...drivers] };
}

/**
 * Validates the book once; the required ids and all figures are then read from that same validated
 * book.
 */
function factsOf(book: MoneyBook, actor: ActorFacts, limits: BookLimits): FollowUpFacts {
  const valid = validatedBook(book, actor.companyId, limits);
  return {
    required: followUpRequiredIds(valid),
    pendingCollections: (valid.collections ?? []).filter(({ status }) => status === "pending").length,
    customer: (customer) => historicalCustomerSettlement(valid, actor, customer),
    // Runs for one driver at a time. Cash, differences and unverified expenses come from one cash
    // position, the payable from the reimbursements.
    driver(driver) {
      const position = historicalDriverCashBalance(valid, actor, driver);
      return {
        cash: position.balance,
        differences: position.discrepancies.length,
        unverified: position.unverifiedExpenses.length,
        personalPayable: reimbursementPayables(valid, driver.id).payable,
      };
    },
  };
}

/**
 * The shared core. rowOf lets the caller decide what a row carries beyond its figures, such as the
 * active flag.
 */
function followUpOf<Row extends FollowUpRow>(
  customers: readonly RegisteredSubject[],
  drivers: readonly RegisteredSubject[],
  read: () => FollowUpFacts,
  rowOf: (row: FollowUpRow, subject: RegisteredSubject) => Row,
): FollowUpList<Row> {
  // Customers and drivers have separate sets, so the same id may occur once in each.
  const customerIds = new Set(customers.map((customer) => customer.id));
  const driverIds = new Set(drivers.map((driver) => driver.id));
  // A set drops repeats: the ids c1, c2, c1 give a size of 2 against a length of 3 and are
  // refused. Otherwise c1 would get two rows and be counted twice.
  requireCost(customerIds.size === customers.length, "Duplicate customer registry entry");
  requireCost(driverIds.size === drivers.length, "Duplicate driver registry entry");
  const facts = read();
  const { required, pendingCollections } = facts;
  // Without this, a subject with money records but no registry entry would be left out unnoticed.
  // The registry may hold more subjects than required.
  requireCost(
    required.customers.every((id) => customerIds.has(id)) &&
      required.drivers.every((id) => driverIds.has(id)),
    "Financial subject registry incomplete",
  );

  const rows: Row[] = [];
  for (const customer of customers) {
    const { outstanding, unapplied, cashAvailable, creditAvailable } = facts.customer(customer);
    // Only a customer with both figures at zero is dropped.
    if (outstanding === 0 && unapplied === 0) continue;
    const { id, label } = customer;
    // Picked by name, because factsOf returns a whole settlement and its other fields must not
    // reach the row.
    const figures = { outstanding, unapplied, cashAvailable, creditAvailable };
    rows.push(rowOf({ kind: "customer", id, label, ...figures }, customer));
  }
  for (const driver of drivers) {
    const { cash, differences, unverified, personalPayable } = facts.driver(driver);
    // All four must be zero. A driver with a cash balance of zero stays if one count differed.
    if (cash === 0 && differences === 0 && unverified === 0 && personalPayable === 0) continue;
    const { id, label } = driver;
    const figures = { cash, differences, unverified, personalPayable };
    rows.push(rowOf({ kind: "driver", id, label, ...figures }, driver));
  }
  // compare can be taken off the collator because it is a getter that returns a bound function.
  const { compare } = new Intl.Collator();
  // Urgency decides first, then the name; the id settles equal names, so the order doesn't depend
  // on the registry's.
  rows.sort((a, b) => urgencyOf(a) - urgencyOf(b) || compare(a.label, b.label) || compare(a.id, b.id));
  const counts = followUpFilters.map((filter) => [
    filter,
    rows.filter((row) => matchesFollowUp(row, filter)).length,
  ]);
  // Frozen to the full depth, so a reader can't change a row or a count.
  return deepFreeze({ rows, pendingCollections, counts: Object.fromEntries(counts) });
}

/** Cash that is missing comes first, then money that is owed. */
function urgencyOf(row: FollowUpRow): number {
  // Cash of -200 gives 0, and so does any difference, even with a balance of zero. A driver with
  // only cash in hand, unverified expenses or a payable gives 2.
  if (row.kind === "driver") return row.cash < 0 || row.differences !== 0 ? 0 : 2;
  // An outstanding amount gives 1, between the two driver groups. A customer with only unapplied
  // money gives 2 and is sorted by name among those drivers.
  return row.outstanding !== 0 ? 1 : 2;
}
