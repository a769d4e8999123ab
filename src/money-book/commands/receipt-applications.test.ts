import { expect, test } from "vitest";
import {
  allocateReceipt,
  at,
  bookOf,
  chargeSource,
  correctCharges,
  customer,
  customerOpening,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordCharges,
  recordReceipt,
} from "../../../test-support/records/money";
import { applyExpenseCommand } from "../book/book";
import type { AllocateReceipt, MoneyCommand } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { customerSettlement } from "../views/customer-settlement";

type Facts = Partial<MoneyEvent>;
const second = customer({ id: "customer-2" });
const receipt = event<MoneyCommand>(recordReceipt(), 0, { receiptCustomer: customer() });
const charge = event<MoneyCommand>(recordCharges(), 0, { chargeTrip: chargeSource() });
const opening = event<MoneyCommand>(customerOpening(), 0, { actor: owner, receiptCustomer: customer() });
const correction = event<MoneyCommand>(correctCharges(), 0, { actor: owner, chargeTrip: chargeSource() });
const pay = (command: Partial<AllocateReceipt> = {}, facts: Facts = {}): MoneyEvent =>
  event<MoneyCommand>(allocateReceipt(command), 60, {
    receiptCustomer: customer(),
    chargeTrip: chargeSource(),
    ...facts,
  });
/** An opening debt has no delivery. */
const payDebt = (command: Partial<AllocateReceipt> = {}, facts: Facts = {}): MoneyEvent => {
  const { chargeTrip: _none, ...paid } = pay(
    { chargeId: "opening-source-opening-1-debt", ...command },
    facts,
  );
  return paid;
};

const before = [opening, receipt, charge];
const amounts = (events: MoneyEvent[]) => {
  const { applied, outstanding, cashAvailable, creditAvailable } = customerSettlement(
    bookOf(inOrder(events)),
    office,
    customer(),
  );
  return { applied, outstanding, cashAvailable, creditAvailable };
};

// Before: ₱1,050 and ₱500 owed, ₱2,000 and ₱100 in cash, ₱50 of credit.
test.each<[string, MoneyEvent[], ReturnType<typeof amounts> | string]>([
  [
    "a receipt pays a charge",
    [pay()],
    { applied: 40_000, outstanding: 115_000, cashAvailable: 170_000, creditAvailable: 5000 },
  ],
  [
    "credit pays a charge, and was never cash",
    [pay({ receiptId: "opening-source-opening-1-credit", totalAppliedPesos: "30" })],
    { applied: 3000, outstanding: 152_000, cashAvailable: 210_000, creditAvailable: 2000 },
  ],
  [
    "a deposit pays an opening debt",
    [payDebt({ receiptId: "opening-source-opening-1-deposit", totalAppliedPesos: "100" })],
    { applied: 10_000, outstanding: 145_000, cashAvailable: 200_000, creditAvailable: 5000 },
  ],
  [
    "totals grow by their difference",
    [pay(), pay({ requestId: "application-2", totalAppliedPesos: "1050" })],
    { applied: 105_000, outstanding: 50_000, cashAvailable: 105_000, creditAvailable: 5000 },
  ],
  [
    "a total that doesn't grow",
    [pay(), pay({ requestId: "application-2" })],
    "Total applied must increase. Read existing applications before continuing.",
  ],
  ["more than is owed", [pay({ totalAppliedPesos: "1050.01" })], "Application exceeds charge due."],
  [
    "more than is there",
    [payDebt({ receiptId: "opening-source-opening-1-deposit", totalAppliedPesos: "100.01" })],
    "Application exceeds receipt availability.",
  ],
  ["an old version of the charge", [correction, pay()], "Allocation charge version mismatch"],
  ["another customer", [pay({ customerId: "customer-2" })], "Application customer mismatch"],
  [
    "another customer's receipt",
    [pay({ customerId: "customer-2" }, { receiptCustomer: second })],
    "Same company and customer receipt required",
  ],
  [
    "a debt as money",
    [pay({ receiptId: "opening-source-opening-1-debt" })],
    "Same company and customer receipt required",
  ],
  ["a charge that is none", [pay({ chargeId: "receipt-1" })], "Same company and customer charge required"],
  [
    "a deposit as a debt",
    [payDebt({ chargeId: "opening-source-opening-1-deposit" })],
    "Same customer opening debt required",
  ],
  [
    "a delivery for an opening debt",
    [pay({ chargeId: "opening-source-opening-1-debt" })],
    "Same customer opening debt required",
  ],
  [
    "a delivery that changed",
    [pay({}, { chargeTrip: chargeSource({ version: 4 }) })],
    "Original charge source changed",
  ],
  ["no charge version", [pay({ expectedChargeVersion: 0 })], "Invalid application version"],
  ["no money", [pay({ totalAppliedPesos: "0" })], "Total applied must be positive."],
  ["a blank note", [pay({ note: "" })], "Application note is required (up to 240 characters)."],
  ["no review", [pay({ reviewed: false })], "Confirm the receipt, charge and amount."],
  ["a driver", [pay({}, { actor: driver })], "Office review required"],
  ["a time before the last event", [pay({}, { at: at(-1) })], "Application cannot precede existing evidence"],
])("%s", (_name, events, outcome) => {
  const post = () => amounts([...before, ...events]);
  if (typeof outcome === "string") expect(post).toThrow(outcome);
  else expect(post()).toEqual(outcome);
});

test("a payment holds for the balances that the office read, and is made once", () => {
  const book = bookOf(inOrder(before));
  expect(() => applyExpenseCommand(book, pay())).toThrow(
    "Balances changed. Read local records before applying payment.",
  );
  const paid = pay({ expectedRevision: 3 });
  const after = applyExpenseCommand(book, paid);
  expect(applyExpenseCommand(after, { ...paid })).toBe(after);
});
