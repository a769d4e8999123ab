import { expect, test } from "vitest";
import { collectionContext, expenseTrip, sampleChargeTrip } from "./fixtures";

test("the facts of a sample trip, for whom it belongs to alone", () => {
  const trip = {
    id: "LAB-003",
    companyId: "expense-sample-company",
    driverId: "expense-sample-driver",
    active: true,
  };
  expect(expenseTrip("LAB-003")).toEqual(trip);
  for (const id of ["", "LAB-004"]) {
    expect(() => expenseTrip(id)).toThrow("Choose a sample trip.");
    expect(() => collectionContext(id)).toThrow("Current sample collection source unavailable.");
    expect(() => sampleChargeTrip(id)).toThrow("Choose a sample charge trip.");
  }
  expect(collectionContext("LAB-003")).toMatchObject({
    collectionTrip: { ...trip, label: "LAB-003 · Practice Hardware", customerId: "customer-LAB-003" },
    receiptCustomer: { id: "customer-LAB-003", label: "Practice Hardware" },
    cashDriver: { label: "Sample Driver" },
  });
  expect(() => collectionContext("LAB-001", "expense-sample-driver-two")).toThrow("unavailable");
});
