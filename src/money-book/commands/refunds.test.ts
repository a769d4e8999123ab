/*
 * Tests refunds against one prepared history, from which the refundable money is known to the
 * centavo. The table appends refunds to that history and compares either the resulting rows or the
 * refusal. The last two tests apply commands to the finished book directly, for stale revisions
 * and repeats, and read the list of funds that the refund view offers.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  at,
  bookOf,
  chargeSource,
  collectionFacts,
  customer,
  customerOpening,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  recordReceipt,
  recordRefund,
  reviewCollection,
  submitCollection,
} from "../../../test-support/records/money";
import { applyExpenseCommand } from "../book/book";
import type { MoneyCommand, RecordRefund } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { customerRefunds } from "../views/refunds";

type Facts = Partial<MoneyEvent>;
const opening = event<MoneyCommand>(customerOpening(), 0, { actor: owner, receiptCustomer: customer() });
const receipt = event<MoneyCommand>(recordReceipt(), 0, { receiptCustomer: customer() });
const charge = event<MoneyCommand>(recordCharges(), 0, { chargeTrip: chargeSource() });
const payment = event<MoneyCommand>(allocateReceipt({ totalAppliedPesos: "600" }), 0, {
  receiptCustomer: customer(),
  chargeTrip: chargeSource(),
});
const claim = event<MoneyCommand>(submitCollection(), 0, { actor: driver, ...collectionFacts() });
const approval = event<MoneyCommand>(reviewCollection(), 0, collectionFacts());
/**
 * The owner is the default actor, because an office user is refused. `facts` come last and can
 * replace the actor, the customer or the time.
 */
const refund = (command: Partial<RecordRefund> = {}, facts: Facts = {}): MoneyEvent =>
  event<MoneyCommand>(recordRefund(command), 60, { actor: owner, receiptCustomer: customer(), ...facts });

/**
 * Six events, so a book made of them stands at revision 6.
 */
const before = [opening, receipt, charge, payment, claim, approval];
/**
 * A row holds what this refund paid, the total refunded so far and what is left of the money. The
 * receipt starts with 200,000 − 60,000 = 140,000 centavos free. A total of ₱300 pays 30,000 and
 * leaves 110,000; a new total of ₱1,400 then pays the other 110,000 and leaves nothing.
 */
const refundsOf = (events: MoneyEvent[]) =>
  customerRefunds(bookOf(inOrder(events)), office, customer()).refunds.map((made) => [
    made.amountCentavos,
    made.totalCentavos,
    made.remainingCentavos,
  ]);

/**
 * Credits and debts get the same answer, since a deposit is the one part of an opening that counts
 * as cash received.
 */
const NOT_MONEY = "Only historical cash deposits can be refunded; noncash credit is not money";
/**
 * The fixed text of the error, without the two days that its longer wording adds. The lower limit
 * depends on the money: 28 February is too early for the receipt of 1 March, but right for the
 * deposit, which counts from the cutover on that day.
 */
const WRONG_DATE = "Refund date must be between receipt date and today";

// Before: ₱600 of a ₱2,000 receipt is applied, ₱250 came through a driver, and ₱100 was held from before.
test.each<[string, MoneyEvent[], number[][] | string]>([
  [
    "refunds of one receipt add up",
    [refund(), refund({ requestId: "refund-2", totalRefundedPesos: "1400", reference: "RF 2" })],
    [
      [30_000, 30_000, 110_000],
      [110_000, 140_000, 0],
    ],
  ],
  [
    "money that a driver collected",
    [refund({ receiptId: "collection-review-1", totalRefundedPesos: "250" })],
    [[25_000, 25_000, 0]],
  ],
  [
    "a deposit, from the cutover on",
    [
      refund({
        receiptId: "opening-source-opening-1-deposit",
        totalRefundedPesos: "100",
        paidDate: "2027-02-28",
      }),
    ],
    [[10_000, 10_000, 0]],
  ],
  [
    "money that pays a charge",
    [refund({ totalRefundedPesos: "1400.01" })],
    "Refund exceeds unapplied and unrefunded money",
  ],
  [
    "a total that doesn't grow",
    [refund(), refund({ requestId: "refund-2", reference: "RF 2" })],
    "Total refunded must increase. Read original refunds before continuing.",
  ],
  [
    "a reference used before",
    [refund(), refund({ requestId: "refund-2", totalRefundedPesos: "400", reference: " rf   1" })],
    "Refund payment reference already recorded",
  ],
  ["an office user", [refund({}, { actor: office })], "Only the owner can record customer refunds"],
  ["a credit", [refund({ receiptId: "opening-source-opening-1-credit" })], NOT_MONEY],
  ["a debt", [refund({ receiptId: "opening-source-opening-1-debt" })], NOT_MONEY],
  ["another customer", [refund({ customerId: "customer-2" })], "Refund customer mismatch"],
  ["a receipt that is none", [refund({ receiptId: "charge-1" })], "Original verified receipt required"],
  [
    "another customer's receipt",
    [refund({ customerId: "customer-2" }, { receiptCustomer: customer({ id: "customer-2" }) })],
    "Refund receipt origin or source changed",
  ],
  [
    "more than was received",
    [refund({ totalRefundedPesos: "2000.01" })],
    "Refund total must be positive and within original money received",
  ],
  ["the day before the money came", [refund({ paidDate: "2027-02-28" })], WRONG_DATE],
  ["tomorrow", [refund({ paidDate: "2027-03-02" })], WRONG_DATE],
  ["another method", [refund({ method: "cheque" as never })], "Choose cash or bank transfer"],
  ["a bad reference", [refund({ reference: "?" })], "Use a refund reference of 1–60 letters"],
  ["a blank reason", [refund({ reason: " " })], "Refund verification reason is required"],
  ["money not yet paid", [refund({ verified: false })], "Verify the actual external refund"],
  ["a time before the last event", [refund({}, { at: at(-1) })], "Refund cannot precede existing evidence"],
])("%s", (_name, events, outcome) => {
  // Two limits are tested apart. A total of ₱2,000.01 is more than the receipt ever held;
  // ₱1,400.01 is within it, but reaches into the ₱600 that pays a charge.
  const post = () => refundsOf([...before, ...events]);
  if (typeof outcome === "string") expect(post).toThrow(outcome);
  else expect(post()).toEqual(outcome);
});

test("a refund holds for the balances that the owner read, and is recorded once", () => {
  const book = bookOf(inOrder(before));
  // The default revision doesn't fit a book of six events. The table has no such trouble because
  // its events pass through `inOrder`.
  expect(() => applyExpenseCommand(book, refund())).toThrow(
    "Customer balances changed. Read original records before recording refund.",
  );
  const made = refund({ expectedRevision: 6 });
  const after = applyExpenseCommand(book, made);
  // The book has moved on by now, but an exact repeat is answered with the same book and not
  // refused as stale.
  expect(applyExpenseCommand(after, { ...made })).toBe(after);
});

test("what can be refunded says where it came from", () => {
  // The credit is listed as noncash, although refunding it is refused, and the debt is not listed
  // at all. The amount for OR 1001 is already less the ₱600 applied.
  const { receipts } = customerRefunds(bookOf(inOrder(before)), office, customer());
  expect(receipts.map((fund) => [fund.reference, fund.receivedDate, fund.origin, fund.unapplied])).toEqual([
    ["Ledger 12 · Opening deposit", "2027-02-28", "cash", 10_000],
    ["Ledger 12 · Opening credit", "2027-02-28", "noncash", 5000],
    ["OR 1001", "2027-03-01", "cash", 140_000],
    ["CR 7", "2027-03-01", "cash", 25_000],
  ]);
});
