/*
 * Checks customerReceiptBalance on a book with one direct receipt and one that came from a
 * reviewed collection. The first test pins the totals, an unknown customer and the refusal of a
 * driver; the second alters the receipt list while the events stay as they were, and expects a
 * refusal each time.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  bookOf,
  chargeSource,
  collectionFacts,
  customer,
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
import type { MoneyBook } from "../book/money-book";
import { customerReceiptBalance } from "./receipts";

const receiptCustomer = customer();
/**
 * 400 pesos are applied and 100 refunded, both from receipt-1. The receipt from the collection
 * stays untouched and so appears with zeros in both maps.
 */
const book = bookOf(
  inOrder([
    event(recordReceipt(), 0, { receiptCustomer }),
    event(recordCharges(), 0, { chargeTrip: chargeSource() }),
    event(allocateReceipt({ totalAppliedPesos: "400" }), 0, { receiptCustomer, chargeTrip: chargeSource() }),
    event(recordRefund({ totalRefundedPesos: "100" }), 0, { actor: owner, receiptCustomer }),
    event(submitCollection(), 0, { actor: driver, ...collectionFacts() }),
    event(reviewCollection(), 0, collectionFacts()),
  ]),
);

test("a customer's receipts are shown with what was applied and refunded from each", () => {
  // 225,000 received less 40,000 applied and 10,000 refunded leaves 175,000 unapplied.
  expect(customerReceiptBalance(book, office, customer())).toEqual({
    receipts: book.customerReceipts,
    receivedCentavos: 225_000,
    appliedCentavos: 40_000,
    refundedCentavos: 10_000,
    unappliedCentavos: 175_000,
    refundedByReceipt: new Map([
      ["receipt-1", 10_000],
      ["collection-review-1", 0],
    ]),
    appliedByReceipt: new Map([
      ["receipt-1", 40_000],
      ["collection-review-1", 0],
    ]),
    origin: "cash",
  });
  // A customer without receipts gets an empty balance, not an error.
  expect(customerReceiptBalance(book, office, customer({ id: "customer-2" }))).toEqual({
    receipts: [],
    receivedCentavos: 0,
    appliedCentavos: 0,
    refundedCentavos: 0,
    unappliedCentavos: 0,
    refundedByReceipt: new Map(),
    appliedByReceipt: new Map(),
    origin: "cash",
  });
  expect(() => customerReceiptBalance(book, driver, customer())).toThrow("Office review required");
});

const [first, second] = book.customerReceipts!;

// Listing the first receipt twice keeps the count right, so only the check for repeated ids and
// references can catch it. Leaving one out passes each single check and fails on the count.
test.each<[string, MoneyBook["customerReceipts"], string]>([
  ["without its event", [{ ...first!, id: "charge-1" }, second!], "Receipt history unavailable"],
  ["of another amount", [{ ...first!, amountCentavos: 1 }, second!], "Receipt history mismatch"],
  ["twice", [first!, first!], "Receipt history mismatch"],
  ["missing", [first!], "Receipt history incomplete"],
])("no balance is shown from a list with a receipt %s", (_name, customerReceipts, message) => {
  expect(() =>
    customerReceiptBalance({ ...book, customerReceipts: customerReceipts! }, office, customer()),
  ).toThrow(message);
});
