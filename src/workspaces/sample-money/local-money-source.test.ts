import { expect, test } from "vitest";
import {
  event,
  recordDriverCash,
  reviewExpense,
  submitCollection,
} from "../../../test-support/records/money";
import { claimed } from "../../../test-support/records/sample-events";
import { createSampleBook } from "../../../test-support/workspaces/sample-book";
import { cashDrivers, collectionContext, sampleExpenseDriver, sampleExpenseOffice } from "./fixtures";
import { localMoneySource } from "./local-money-source";

test("a record of driver money is read with the people around it, and only as what it is", async () => {
  const context = collectionContext("LAB-001");
  const [driver, second] = cashDrivers;
  const trip = { tripId: "LAB-001", customerId: context.receiptCustomer.id };
  const store = await createSampleBook(
    event(submitCollection(trip), 0, { actor: sampleExpenseDriver, ...context }),
    event(recordDriverCash({ driverId: second.id }), 0, { actor: sampleExpenseOffice, cashDriver: second }),
    claimed("expense-1", { paymentClaim: "personal_funds" }),
    event(reviewExpense(), 0, { actor: sampleExpenseOffice }),
  );
  const { book } = await store.read();
  expect(localMoneySource(book, "collection", "collection-1")).toMatchObject({
    driver: { id: driver.id },
    source: { tripId: "LAB-001", customer: { label: "Sample Builders" } },
  });
  expect(localMoneySource(book, "cash", "cash-1").driver.label).toBe(second.label);
  expect(localMoneySource(book, "reimbursement", "expense-1").driver.label).toBe(driver.label);
  expect(() => localMoneySource(book, "cash", "collection-1")).toThrow("Source unavailable");
});
