/*
 * Tests how drivers are paid back for expenses that they covered themselves. Most cases start from
 * `approved`, a book with one approved personal expense of ₱1,000, and apply payments to it. They
 * cover the running total, the refusals, whose expense counts as a driver's, the effect of a later
 * opening, and what drivers may read. The views are checked along with the commands, because both
 * must agree on which expenses are payable.
 */
import { expect, test } from "vitest";
import {
  actor,
  at,
  bookOf,
  cashDriver,
  COMPANY,
  driver,
  driverOpening,
  event,
  inOrder,
  office,
  owner,
  recordReimbursement,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { RecordReimbursement, SubmitExpense } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { projectMoneySource } from "../projections/money-source";
import { driverCashBalance } from "../views/driver-cash";
import { driverReimbursements } from "../views/reimbursements";

/**
 * Brings the total to ₱300 and expects revision 2, which is where `approved` stands.
 */
const payment = (command: Partial<RecordReimbursement> = {}, facts: Partial<MoneyEvent> = {}): MoneyEvent =>
  event(recordReimbursement(command), 60, { cashDriver: cashDriver(), ...facts });
/**
 * Follows `payment`: revision 3, and a new total of ₱500, so it pays ₱200 more. It needs its own
 * request id and reference to count as another payment.
 */
const second = (command: Partial<RecordReimbursement> = {}) =>
  payment({
    requestId: "reimbursement-2",
    expectedRevision: 3,
    totalReimbursedPesos: "500",
    reference: "RB 2",
    ...command,
  });
/**
 * A claim of ₱1,000 from the submitter's own pocket. `by` is who submits it, which decides whether
 * it can be a driver's expense.
 */
const claimed = (claim: Partial<SubmitExpense> = {}, by = driver) =>
  event(submitExpense({ amountPesos: "1000", paymentClaim: "personal_funds", ...claim }), 0, {
    actor: by,
    trip: trip(),
  });
/**
 * Two events, the claim and its approval, which also bring the expense to version 2.
 */
const approved = bookOf([claimed(), event(reviewExpense(), 0)]);

test("each payment is what the new total adds to the last", () => {
  // The order matters, since the second payment expects the revision that the first one leaves. Of
  // 100,000 centavos, 30,000 are paid and then 20,000, so both the paid and the remaining sum end
  // at 50,000.
  const book = [payment(), second()].reduce((into, next) => applyExpenseCommand(into, next), approved);
  const payables = driverReimbursements(book, office, cashDriver());
  expect(payables).toEqual({
    expenses: [
      {
        id: "expense-1",
        tripId: "trip-1",
        description: "Diesel",
        amountCentavos: 100_000,
        version: 2,
        paid: 50_000,
        remaining: 50_000,
      },
    ],
    entries: [
      expect.objectContaining({ amountCentavos: 30_000, totalCentavos: 30_000, remainingCentavos: 70_000 }),
      {
        id: "reimbursement-2",
        driverId: "driver-1",
        expenseId: "expense-1",
        tripId: "trip-1",
        amountCentavos: 20_000,
        totalCentavos: 50_000,
        remainingCentavos: 50_000,
        paidDate: "2027-03-01",
        method: "cash",
        reference: "RB 2",
        note: "Paid at the yard",
        by: "office-1",
        at: at(60),
      },
    ],
    approved: 100_000,
    reimbursed: 50_000,
    payable: 50_000,
  });
  // The book also keeps one total for the whole company, here the same 50,000.
  expect(memoryOf(book).entity("reimbursement-total", "company")).toBe(50_000);
  // Paying a driver back settles a debt to them. It doesn't change the company cash that they
  // hold.
  expect(driverCashBalance(book, office, cashDriver()).balance).toBe(0);

  // The first answer comes from a fold that is worked out from the journal afterwards, the second from a fold
  // that took in each event.
  const stored = JSON.parse(JSON.stringify(book)) as typeof book;
  expect(driverReimbursements(stored, office, cashDriver())).toEqual(payables);
  expect(driverReimbursements(parseExpenseBook(stored, COMPANY), office, cashDriver())).toEqual(payables);
});

/**
 * One refusal for every reason why an expense isn't payable to this driver, so the message doesn't
 * tell which one applied.
 */
const notPersonal = "Approved same-driver personal expense required";

// Each row changes the payment that `approved` would take. Driver 2 appears twice: with matching
// facts the payment fails on whose expense it is, without them on the mismatch between command and
// driver. The id "review-1" belongs to an event in the book, but not to an expense. Version 1 of
// the expense is the one before its approval.
test.each<[string, MoneyEvent, string]>([
  ["nothing", payment({ totalReimbursedPesos: "0" }), "Reimbursed total must be greater than zero"],
  [
    "more than the expense",
    payment({ totalReimbursedPesos: "1000.01" }),
    "Reimbursement exceeds the approved personal expense",
  ],
  ["an unknown expense", payment({ expenseId: "review-1" }), notPersonal],
  [
    "another driver's expense",
    payment({ driverId: "driver-2" }, { cashDriver: cashDriver({ id: "driver-2" }) }),
    notPersonal,
  ],
  ["another driver", payment({ driverId: "driver-2" }), "Reimbursement driver mismatch"],
  [
    "a payment before the expense",
    payment({ paidDate: "2027-02-28" }),
    "Payment date must be between expense date and today",
  ],
  [
    "a payment to come",
    payment({ paidDate: "2027-03-02" }),
    "Payment date must be between expense date and today",
  ],
  ["another method", payment({ method: "cheque" as never }), "Choose cash or bank transfer"],
  ["an unseen payment", payment({ verified: false }), "Verify the actual reimbursement payment"],
  [
    "a stale expense",
    payment({ expectedExpenseVersion: 1 }),
    "Personal expense or payable changed. Read local records before saving.",
  ],
  [
    "a payment posted before the last event",
    payment({}, { at: at(-1) }),
    "Reimbursement source version or posting order changed",
  ],
  [
    "a stale revision",
    payment({ expectedRevision: 1 }),
    "Personal expense or payable changed. Read local records before saving.",
  ],
])("refuses to pay back %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(approved, refused)).toThrow(message);
});

// Every list has two events, as `approved` has, so the payment's revision fits and the expense
// itself is what gets refused. That is why the pending case submits a second claim in place of a
// review.
test.each<[string, MoneyEvent[]]>([
  ["a company-funds expense", [claimed({ paymentClaim: "company_funds" }), event(reviewExpense(), 0)]],
  ["a rejected expense", [claimed(), event(reviewExpense({ decision: "rejected" }), 0)]],
  ["an expense of the office", [claimed({}, office), event(reviewExpense(), 0)]],
  ["a pending expense", [claimed(), claimed({ requestId: "expense-2" })]],
])("pays nobody back for %s", (_name, events) => {
  expect(() => applyExpenseCommand(bookOf(events), payment())).toThrow(notPersonal);
});

test("what somebody submitted as office staff is no driver's expense once they drive", () => {
  // Submits an expense as the office user and approves it. The review's id is built from the
  // expense's, so that two such pairs fit into one book.
  const funded = (requestId: string, paymentClaim: SubmitExpense["paymentClaim"]) => [
    claimed({ requestId, paymentClaim }, office),
    event(reviewExpense({ requestId: `${requestId}-review`, expenseId: requestId }), 0),
  ];
  const book = bookOf([...funded("own", "personal_funds"), ...funded("company", "company_funds")]);
  // The same user id now stands for a driver. The role at the time of the claim has to decide, not
  // the id alone.
  const drivesNow = cashDriver({ id: office.userId });
  // Neither expense may show up as a driver's: the personal one would become payable, the company
  // one would wait among the driver's unverified cash expenses.
  expect(driverReimbursements(book, owner, drivesNow)).toMatchObject({ expenses: [], payable: 0 });
  expect(driverCashBalance(book, owner, drivesNow).unverifiedExpenses).toEqual([]);
  // Asks for the expense as the source of a reimbursement. The projection has to refuse it as the
  // view and the command do.
  const request = { protocol: 1, companyId: COMPANY, view: "reimbursement", sourceId: "own" };
  const subjects = { driver: drivesNow, expenseTrip: trip() };
  expect(() => projectMoneySource(book, owner, subjects, request)).toThrow("forbidden");
  // This payment still expects revision 2 while the book is at 4. The answer is nevertheless about
  // the expense, so that check comes before the one for the revision.
  const paid = payment({ expenseId: "own", driverId: office.userId }, { cashDriver: drivesNow });
  expect(() => applyExpenseCommand(book, paid)).toThrow(notPersonal);
});

test("a total that stays is no payment, and a reference serves one payment", () => {
  const book = applyExpenseCommand(approved, payment());
  const more = "Total reimbursed must increase. Read original payments before continuing.";
  // ₱300 is the total already reached and ₱200 is below it. Neither leaves anything to pay, and a
  // total can't be lowered this way.
  for (const totalReimbursedPesos of ["300", "200"]) {
    expect(() => applyExpenseCommand(book, second({ totalReimbursedPesos }))).toThrow(more);
  }
  // Differs from the first payment's reference in case and spacing alone, which doesn't count.
  expect(() => applyExpenseCommand(book, second({ reference: " rb  1" }))).toThrow(
    "Reimbursement payment reference already recorded",
  );
  // An exact repeat returns the same book, while the same id with another total is refused.
  expect(applyExpenseCommand(book, payment())).toBe(book);
  expect(() => applyExpenseCommand(book, payment({ totalReimbursedPesos: "400" }))).toThrow(
    "Request ID reused with different expense details",
  );
});

test("a driver is opened after old payments, and none is dated before the opening from then on", () => {
  // The expense is moved back to 1 February and its payment to 2 February, both before the cutover
  // that the opening brings in.
  const early = { incurredDate: "2027-02-01" };
  const opening = event(driverOpening(), 60, { actor: owner, cashDriver: cashDriver() });
  const old = (command: Partial<RecordReimbursement> = {}) => payment({ paidDate: "2027-02-02", ...command });
  const events = inOrder([claimed(early), event(reviewExpense(), 0), old(), opening]);
  const book = bookOf(events);
  // The old payment can still be repeated after the opening, because a request already recorded is
  // recognised before its date is judged.
  expect(applyExpenseCommand(book, old())).toBe(book);
  // A new payment with the same early date. Revision 4 is right after four events, so the date is
  // what refuses it.
  const next = old({ requestId: "reimbursement-2", expectedRevision: 4, totalReimbursedPesos: "400" });
  expect(() => applyExpenseCommand(book, next)).toThrow("Transaction date precedes the approved cutover");
});

test("drivers read their own payments, without the office's notes", () => {
  const book = applyExpenseCommand(approved, payment());
  // The office sees the note in the same entry, as the first test shows; for a driver the field is
  // left out, not emptied.
  const [entry] = driverReimbursements(book, driver, cashDriver()).entries;
  expect(entry).toMatchObject({ amountCentavos: 30_000 });
  expect(entry).not.toHaveProperty("note");
  const other = actor("driver", { userId: "driver-2" });
  // Driver 2 asks about driver 1, which is refused outright and not answered with an empty list.
  expect(() => driverReimbursements(book, other, cashDriver())).toThrow(
    "Only your own reimbursements are available",
  );
  // Asking about themselves, a driver without expenses gets empty lists and zeros, not an error.
  expect(driverReimbursements(book, other, cashDriver({ id: "driver-2" }))).toEqual({
    expenses: [],
    entries: [],
    approved: 0,
    reimbursed: 0,
    payable: 0,
  });
});
