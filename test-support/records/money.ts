/*
 * Supplies default actors, snapshots and commands for the money book, wraps commands into timed
 * events, and folds those events into a book. The defaults fit together through fixed ids: a
 * command's requestId, such as "expense-1" or "charge-1", is what later commands name as their
 * expense, charge or receipt. Makers that take overrides spread them last, so a test states just
 * what differs. A usual path is a command maker, then event, then inOrder to number the revisions,
 * then bookOf.
 */
import { applyExpenseCommand, emptyExpenseBook } from "../../src/money-book/book/book";
import type { BookLimits } from "../../src/money-book/book/limits";
import type { MoneyBook } from "../../src/money-book/book/money-book";
import type {
  AllocateFuel,
  AllocateReceipt,
  CorrectCharges,
  CustomerOpening,
  DriverOpening,
  MoneyCommand,
  RecordCharges,
  RecordCustomerReceipt,
  RecordDriverCash,
  RecordRefund,
  RecordReimbursement,
  RecordWriteOff,
  ReverseFuel,
  ReverseWriteOff,
  ReviewCollection,
  ReviewExpense,
  SetCoverage,
  SubmitCollection,
  SubmitExpense,
} from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";
import type {
  ActorFacts,
  ChargeSource,
  CollectionTripFacts,
  CustomerFacts,
  DriverFacts,
  TripFacts,
} from "../../src/money-book/model/snapshots";

/** Small makers of valid money records. Everything is in company "north", and happens from 1 March 2027 on. */

export const COMPANY = "north";

/**
 * These constants call actor while the module loads. The function is hoisted, but it reads
 * COMPANY, which must therefore be set above them or loading throws.
 */
export const owner: ActorFacts = actor("owner");
export const office: ActorFacts = actor("office");
/**
 * Drivers carry "aal1" here, while actor("driver") on its own gives "aal2"; use this constant when
 * that level matters.
 */
export const driver: ActorFacts = { ...actor("driver"), aal: "aal1" };

/**
 * The user id comes from the role, so actor("office") is "office-1"; a second person in the same
 * role needs a userId override. Overrides replace whole fields, and an explicit undefined replaces
 * the default too.
 */
export function actor(role: ActorFacts["role"], overrides: Partial<ActorFacts> = {}): ActorFacts {
  return { userId: `${role}-1`, companyId: COMPANY, role, active: true, aal: "aal2", ...overrides };
}

/** A posting time, some seconds after the morning of 1 March 2027 in Manila. */
export function at(seconds: number): string {
  // Months count from zero, so 2 is March, and 01:00 UTC is 09:00 in Manila. at(90) gives
  // "2027-03-01T01:01:30.000Z".
  return new Date(Date.UTC(2027, 2, 1, 1) + seconds * 1000).toISOString();
}

/**
 * Narrows driverId to a definite string, so callers can use it without a check for an absent
 * driver.
 */
type DrivenTrip = TripFacts & { driverId: string };

export function trip(overrides: Partial<DrivenTrip> = {}): DrivenTrip {
  return { id: "trip-1", companyId: COMPANY, driverId: driver.userId, active: true, ...overrides };
}

export function customer(overrides: Partial<CustomerFacts> = {}): CustomerFacts {
  return { id: "customer-1", companyId: COMPANY, label: "Santos Builders", active: true, ...overrides };
}

/**
 * Shares its id with the driver actor, so that cash, trips and submissions made with the defaults
 * belong to one person.
 */
export function cashDriver(overrides: Partial<DriverFacts> = {}): DriverFacts {
  return {
    id: driver.userId,
    companyId: COMPANY,
    label: "Ramon Cruz",
    active: true,
    role: "driver",
    ...overrides,
  };
}

/** A confirmed delivery of 2.5 tonnes of sand and 4 loads of gravel. */
export function chargeSource(overrides: Partial<ChargeSource> = {}): ChargeSource {
  // Read before the object is built, because the report and both lines must name the same trip.
  // With id "trip-2" the report becomes "report-trip-2" and the lines carry tripId "trip-2".
  // Quantities are in thousandths: 2500 is 2.5 tonnes. Overriding lines replaces the whole list,
  // so the new lines must bring their own tripId.
  const id = overrides.id ?? "trip-1";
  const line = { companyId: COMPANY, tripId: id };
  return {
    id,
    companyId: COMPANY,
    version: 3,
    state: "confirmed",
    customer: { id: "customer-1", companyId: COMPANY, label: "Santos Builders" },
    site: { id: "site-1", companyId: COMPANY, customerId: "customer-1", label: "Taguig tower" },
    report: { id: `report-${id}`, companyId: COMPANY, tripId: id, confirmed: true },
    lines: [
      { ...line, id: "line-1", materialId: "sand", label: "Sand", unit: "tonne", quantityMilli: 2500 },
      { ...line, id: "line-2", materialId: "gravel", label: "Gravel", unit: "load", quantityMilli: 4000 },
    ],
    ...overrides,
  };
}

/**
 * The requestId doubles as the expense's id: reviews, splits and reimbursements refer to it as
 * expenseId "expense-1". A second expense in the same book needs another one.
 */
export function submitExpense(overrides: Partial<SubmitExpense> = {}): SubmitExpense {
  return {
    kind: "submit",
    requestId: "expense-1",
    tripId: "trip-1",
    category: "fuel",
    amountPesos: "1500",
    incurredDate: "2027-03-01",
    description: "Diesel",
    paymentClaim: "company_funds",
    ...overrides,
  };
}

/**
 * Expects version 1, the expense as first submitted. The fuel split then expects version 2 and its
 * reversal version 3, so these defaults work as a chain in that order.
 */
export function reviewExpense(overrides: Partial<ReviewExpense> = {}): ReviewExpense {
  return {
    kind: "review",
    requestId: "review-1",
    expenseId: "expense-1",
    expectedVersion: 1,
    decision: "approved",
    note: "Receipt checked",
    ...overrides,
  };
}

/** Charges the delivery above at ₱100 a tonne and ₱200 a load, hauling included: ₱1,050. */
export function recordCharges(overrides: Partial<RecordCharges> = {}): RecordCharges {
  // 2.5 × ₱100 is ₱250 and 4 × ₱200 is ₱800. The rates point to chargeSource's line ids, and
  // expectedTripVersion matches its version 3; change them together.
  return {
    kind: "record-charges",
    requestId: "charge-1",
    tripId: "trip-1",
    expectedTripVersion: 3,
    expectedRevision: 0,
    rates: [
      { sourceLineId: "line-1", ratePesos: "100" },
      { sourceLineId: "line-2", ratePesos: "200" },
    ],
    haulingMode: "included",
    haulingPesos: "0",
    note: "Agreed rates",
    reviewed: true,
    ...overrides,
  };
}

/** The first correction of that charge, right after it: gravel at ₱150 a load, ₱850 in all. */
export function correctCharges(overrides: Partial<CorrectCharges> = {}): CorrectCharges {
  // The sand stays at ₱250 and the gravel becomes 4 × ₱150 = ₱600. Rates are given in full again,
  // including the unchanged one, because a correction prices the whole delivery anew.
  return {
    kind: "correct-charges",
    requestId: "correction-1",
    expectedRevision: 1,
    chargeId: "charge-1",
    tripId: "trip-1",
    expectedVersion: 1,
    rates: [
      { sourceLineId: "line-1", ratePesos: "100" },
      { sourceLineId: "line-2", ratePesos: "150" },
    ],
    haulingMode: "included",
    haulingPesos: "0",
    reason: "Gravel was agreed at 150",
    reviewed: true,
    ...overrides,
  };
}

/** Splits the approved expense to one other trip. */
export function allocateFuel(overrides: Partial<AllocateFuel> = {}): AllocateFuel {
  // Version 2 is the expense after its review, so submitExpense and reviewExpense have to be
  // posted first. The other trip, "trip-2", is not trip()'s default and needs its own id override.
  return {
    kind: "allocate-fuel",
    requestId: "split-1",
    expenseId: "expense-1",
    expectedVersion: 2,
    note: "Shared tank",
    lines: [{ tripId: "trip-2", amountPesos: "500" }],
    ...overrides,
  };
}

/** Takes that split back. */
export function reverseFuel(overrides: Partial<ReverseFuel> = {}): ReverseFuel {
  // Finds the split by two keys, the request that made it and the trip it went to; both must
  // follow any override given to allocateFuel.
  return {
    kind: "reverse-fuel",
    requestId: "unsplit-1",
    expenseId: "expense-1",
    expectedVersion: 3,
    allocationRequestId: "split-1",
    tripId: "trip-2",
    reason: "Wrong trip",
    ...overrides,
  };
}

export function setCoverage(overrides: Partial<SetCoverage> = {}): SetCoverage {
  return {
    kind: "set-coverage",
    requestId: "coverage-1",
    tripId: "trip-1",
    category: "fuel",
    state: "complete",
    reason: "All receipts are in",
    expectedRevision: 0,
    ...overrides,
  };
}

/** ₱2,000 in cash from the customer, received by the office. */
export function recordReceipt(overrides: Partial<RecordCustomerReceipt> = {}): RecordCustomerReceipt {
  return {
    kind: "record-customer-receipt",
    requestId: "receipt-1",
    expectedRevision: 0,
    customerId: "customer-1",
    amountPesos: "2000",
    receivedDate: "2027-03-01",
    method: "cash",
    reference: "OR 1001",
    note: "Counted with the customer",
    verified: true,
    ...overrides,
  };
}

/** ₱250 in cash, as the driver reports it from the trip. */
export function submitCollection(overrides: Partial<SubmitCollection> = {}): SubmitCollection {
  // Posted by the driver, so its event needs { actor: driver } among the facts; otherwise event
  // signs it as the office. plainLedger takes the driver from that actor.
  return {
    kind: "submit-collection",
    requestId: "collection-1",
    expectedRevision: 0,
    tripId: "trip-1",
    customerId: "customer-1",
    amountPesos: "250",
    receivedDate: "2027-03-01",
    method: "cash",
    reference: "CR 7",
    note: "Paid at the gate",
    ...overrides,
  };
}

/**
 * Revision 1 follows the submission directly. In plainLedger the receipt that an approval creates
 * takes this requestId, so later payments from it name "collection-review-1", not "collection-1".
 */
export function reviewCollection(overrides: Partial<ReviewCollection> = {}): ReviewCollection {
  return {
    kind: "review-collection",
    requestId: "collection-review-1",
    expectedRevision: 1,
    collectionId: "collection-1",
    expectedVersion: 1,
    decision: "approved",
    note: "Cash seen",
    verified: true,
    ...overrides,
  };
}

/** What events of both collection commands hold beside the command: the trip, its driver and its customer. */
export function collectionFacts(overrides: Partial<CollectionTripFacts> = {}) {
  // Overrides reach just the trip. A different driverId or customerId here leaves the two other
  // snapshots at their defaults, so replace those as well when they should agree.
  const collectionTrip: CollectionTripFacts = { ...trip(), customerId: "customer-1", ...overrides };
  return { collectionTrip, receiptCustomer: customer(), cashDriver: cashDriver() };
}

/** ₱500 that the customer still owed, ₱100 of theirs that the company held, and ₱50 it had promised them. */
export function customerOpening(overrides: Partial<CustomerOpening> = {}): CustomerOpening {
  return {
    kind: "record-opening",
    requestId: "opening-1",
    expectedRevision: 0,
    target: "customer",
    cutoverDate: "2027-02-28",
    reference: "Ledger 12",
    note: "Balance agreed with the customer",
    verified: true,
    customerId: "customer-1",
    debtPesos: "500",
    depositPesos: "100",
    creditPesos: "50",
    ...overrides,
  };
}

/**
 * Has a requestId of its own, so both openings can stand in one book.
 */
export function driverOpening(overrides: Partial<DriverOpening> = {}): DriverOpening {
  return {
    kind: "record-opening",
    requestId: "opening-2",
    expectedRevision: 0,
    target: "driver",
    cutoverDate: "2027-02-28",
    reference: "Cash sheet 3",
    note: "Counted with the driver",
    verified: true,
    driverId: driver.userId,
    custodyPesos: "1000",
    ...overrides,
  };
}

/** Pays ₱400 of the charge from the receipt. */
export function allocateReceipt(overrides: Partial<AllocateReceipt> = {}): AllocateReceipt {
  // Revision 2 allows for the charge and the receipt posted before it. plainLedger reads
  // totalAppliedPesos as the running total for this receipt and charge: after "400", a second
  // command with "600" adds ₱200, not ₱600.
  return {
    kind: "allocate-receipt",
    requestId: "application-1",
    expectedRevision: 2,
    receiptId: "receipt-1",
    chargeId: "charge-1",
    customerId: "customer-1",
    expectedChargeVersion: 1,
    totalAppliedPesos: "400",
    note: "As the customer asked",
    reviewed: true,
    ...overrides,
  };
}

/** Pays ₱300 of the receipt back. */
export function recordRefund(overrides: Partial<RecordRefund> = {}): RecordRefund {
  // The refund is a running total too: "300" followed by "500" pays out ₱200 more. With the
  // receipt alone posted the revision would be 1, not 2, so pass the events through inOrder.
  return {
    kind: "record-refund",
    requestId: "refund-1",
    expectedRevision: 2,
    customerId: "customer-1",
    receiptId: "receipt-1",
    totalRefundedPesos: "300",
    paidDate: "2027-03-01",
    method: "cash",
    reference: "RF 1",
    reason: "Paid too much",
    verified: true,
    ...overrides,
  };
}

/** Gives up ₱200 of the charge. */
export function recordWriteOff(overrides: Partial<RecordWriteOff> = {}): RecordWriteOff {
  // Also cumulative, over the whole charge: the total includes earlier write-offs that still
  // stand.
  return {
    kind: "record-writeoff",
    requestId: "writeoff-1",
    expectedRevision: 2,
    customerId: "customer-1",
    chargeId: "charge-1",
    expectedChargeVersion: 1,
    totalWrittenOffPesos: "200",
    reference: "WO 1",
    reason: "Short delivery, agreed",
    verified: true,
    ...overrides,
  };
}

/** Takes that write-off back. */
export function reverseWriteOff(overrides: Partial<ReverseWriteOff> = {}): ReverseWriteOff {
  // Carries no amount, because writeOffId names the write-off to undo. Revision 3 follows
  // recordWriteOff's 2.
  return {
    kind: "reverse-writeoff",
    requestId: "reversal-1",
    expectedRevision: 3,
    customerId: "customer-1",
    chargeId: "charge-1",
    expectedChargeVersion: 1,
    writeOffId: "writeoff-1",
    reference: "WO 2",
    reason: "The customer paid after all",
    verified: true,
    ...overrides,
  };
}

/** ₱1,000 handed to the driver for the road. */
export function recordDriverCash(overrides: Partial<RecordDriverCash> = {}): RecordDriverCash {
  return {
    kind: "record-driver-cash",
    requestId: "cash-1",
    expectedRevision: 0,
    driverId: driver.userId,
    action: "advance",
    amountPesos: "1000",
    occurredDate: "2027-03-01",
    reference: "CA 1",
    note: "For tolls and loading",
    verified: true,
    ...overrides,
  };
}

/** Pays a driver back ₱300 of an expense they paid themselves. */
export function recordReimbursement(overrides: Partial<RecordReimbursement> = {}): RecordReimbursement {
  // Revision 2 and expense version 2 both fit a book holding just the submission and its approval.
  // submitExpense claims "company_funds" by default, while plainLedger counts "personal_funds"
  // expenses as payable to the driver, so override paymentClaim for a reimbursable one.
  return {
    kind: "record-reimbursement",
    requestId: "reimbursement-1",
    expectedRevision: 2,
    driverId: driver.userId,
    expenseId: "expense-1",
    expectedExpenseVersion: 2,
    totalReimbursedPesos: "300",
    paidDate: "2027-03-01",
    method: "cash",
    reference: "RB 1",
    note: "Paid at the yard",
    verified: true,
    ...overrides,
  };
}

/** An event of the office at the given second, with the snapshots its command needs. */
export function event<Command extends MoneyCommand>(
  command: Command,
  seconds: number,
  facts: Partial<MoneyEvent<Command>> = {},
): MoneyEvent<Command> {
  // Facts come last, so they can add snapshots such as chargeTrip and can also replace the office
  // as actor.
  return { actor: office, command, at: at(seconds), ...facts };
}

/** The same events, each expecting the revision that it finds when they are posted one after another. */
export function inOrder(events: readonly MoneyEvent[]): MoneyEvent[] {
  // The position in the list is the revision, so the list must start from an empty book. Events
  // without an expectedRevision still count: after a submission and a review, a receipt expects 2.
  // A revision set on purpose is overwritten, so a test of a stale one should change it
  // afterwards. The events passed in stay unchanged, as new objects are made.
  return events.map((next, revision) =>
    "expectedRevision" in next.command
      ? { ...next, command: { ...next.command, expectedRevision: revision } }
      : next,
  );
}

/** The book after these events. A refusal fails the test that asked for it. */
export function bookOf(events: readonly MoneyEvent[], limits?: BookLimits): MoneyBook {
  // Each step receives the book the one before returned. Revisions are used as given, so
  // unnumbered events should go through inOrder first; an empty list gives the empty book.
  return events.reduce<MoneyBook>(
    (book, next) => applyExpenseCommand(book, next, limits),
    emptyExpenseBook(COMPANY),
  );
}
