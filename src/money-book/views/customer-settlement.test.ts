/*
 * Tests the settlement of a customer, from the opening balances to a payment on a charge. Most
 * cases share one book that holds a single opening event, and read it without changing it. The
 * last case builds its own book, because it needs a receipt and a charge to allocate.
 */
import { expect, test } from "vitest";
import {
  allocateReceipt,
  bookOf,
  chargeSource,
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
import type { MoneyEvent } from "../model/events";
import { customerSettlement, historicalCustomerSettlement } from "./customer-settlement";
import { openingEvents, openingSource } from "./openings";
import { receiptSettlement } from "./settlement";

const receiptCustomer = customer();
const opening: MoneyEvent = event(customerOpening(), 0, { actor: owner, receiptCustomer });
const book = bookOf([opening]);
/**
 * The same customer as in the book, but no longer active.
 */
const gone = customer({ active: false });

// The unapplied 15,000 is the deposit of 10,000 plus the credit of 5,000. The debt is a charge, so
// it shows in the total and in what is outstanding.
test("a customer known from before the book has their balances, and nothing received", () => {
  const settlement = customerSettlement(book, office, receiptCustomer);
  expect(settlement).toMatchObject({
    received: 0,
    openingDeposit: 10_000,
    openingCredit: 5000,
    openingDebt: 50_000,
    cashAvailable: 10_000,
    creditAvailable: 5000,
    unapplied: 15_000,
    totalCharges: 50_000,
    outstanding: 50_000,
  });
  expect(settlement.charges).toEqual([
    {
      id: "opening-source-opening-1-debt",
      customerId: "customer-1",
      tripId: "",
      total: 50_000,
      version: 1,
      sourceSignature: "",
      opening: true,
      applied: 0,
      writtenOff: 0,
      due: 50_000,
    },
  ]);
  expect(openingEvents(book)).toEqual([opening]);
  // The source is found by the id of the derived charge; the id of the opening itself gives null.
  expect(openingSource(book, settlement.charges[0]!.id)).toMatchObject({ part: "debt", amount: 50_000 });
  expect(openingSource(book, "opening-1")).toBeNull();
});

// The set folds equal values together, so one field that is neither an empty list nor 0 makes this
// fail.
test("a customer without money records has empty lists and no totals", () => {
  const empty = customerSettlement(book, office, customer({ id: "customer-2" }));
  expect(new Set(Object.values(empty).map((value) => JSON.stringify(value)))).toEqual(new Set(["[]", "0"]));
});

test("a customer who left keeps their figures, for the office of their company alone", () => {
  expect(() => customerSettlement(book, office, gone)).toThrow("Active company customer required");
  expect(historicalCustomerSettlement(book, office, gone).outstanding).toBe(50_000);
  expect(() => historicalCustomerSettlement(book, driver, gone)).toThrow("Office review required");
  expect(() => historicalCustomerSettlement(book, office, customer({ companyId: "south" }))).toThrow(
    "Same company customer history required",
  );
});

// The first state is made before the payment but asked after it. If the two books shared data that
// changes, it would answer 65,000 as well, instead of 105,000; the allocation accounts for the
// 40,000 between them.
test("the settlement of an earlier book stays what it was", () => {
  const charge: MoneyEvent = event(recordCharges(), 0, { chargeTrip: chargeSource() });
  const owed = bookOf(inOrder([event(recordReceipt(), 0, { receiptCustomer }), charge]));
  const before = receiptSettlement(owed);
  const payment = event(allocateReceipt(), 0, { receiptCustomer, chargeTrip: chargeSource() });
  const paid = applyExpenseCommand(owed, payment);
  expect([before, receiptSettlement(paid)].map((state) => state.dueFromCharge("charge-1"))).toEqual([
    105_000, 65_000,
  ]);
});
