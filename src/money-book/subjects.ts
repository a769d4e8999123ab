/*
 * Checks customers, drivers and trips that arrive as unknown values against one company. The two
 * validators stop with an error and narrow the type for the code after them, while the trip check
 * answers true or false and leaves the error to its caller. The signatures turn the checked facts
 * into one string to compare.
 */
import { isRecord } from "../basics/records";
import { expenseText } from "./checks";
import { requireCost } from "./cost-error";
import { expenseId } from "./identifier";
import type { CustomerFacts, DriverFacts, TripFacts } from "./model/snapshots";

export function validateReceiptCustomer(
  customer: unknown,
  companyId: string,
): asserts customer is CustomerFacts {
  requireCost(isRecord(customer), "Customer unavailable");
  expenseId(customer["id"]);
  expenseText(customer["label"], "Customer name");
  requireCost(
    customer["companyId"] === companyId && customer["active"] === true,
    "Active company customer required",
  );
}

/**
 * A list in fixed order, so the key order of the object has no effect. JSON quotes each text, so a
 * comma in a label can't make two customers look alike.
 */
export function receiptCustomerSignature({ id, companyId, label, active }: CustomerFacts): string {
  return JSON.stringify([id, companyId, label, active]);
}

export function validateCashDriver(driver: unknown, companyId: string): asserts driver is DriverFacts {
  requireCost(isRecord(driver), "Driver unavailable");
  expenseId(driver["id"]);
  expenseText(driver["label"], "Driver name");
  requireCost(
    driver["companyId"] === companyId && driver["active"] === true && driver["role"] === "driver",
    "Active company driver required",
  );
}

export function cashDriverSignature({ id, companyId, label, active, role }: DriverFacts): string {
  return JSON.stringify([id, companyId, label, active, role]);
}

/** Whether this is that trip of the company. The trip may be over, since its costs can still change. */
export function isTripOf(trip: unknown, tripId: string, companyId: string): trip is TripFacts {
  return (
    isRecord(trip) &&
    trip["id"] === tripId &&
    trip["companyId"] === companyId &&
    typeof trip["active"] === "boolean"
  );
}
