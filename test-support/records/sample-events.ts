import type {
  CorrectCharges,
  CustomerOpening,
  RecordCharges,
  SubmitExpense,
} from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";
import {
  expenseTrip,
  receiptCustomers,
  sampleChargeTrip,
  sampleExpenseDriver,
  sampleExpenseOffice,
  sampleExpenseOwner,
} from "../../src/workspaces/sample-money/fixtures";
import {
  allocateReceipt,
  correctCharges,
  customerOpening,
  event,
  recordCharges,
  recordReceipt,
  reviewExpense,
  submitExpense,
} from "./money";

/** Events of the sample company's book, for its first trip unless they say otherwise. */

const TRIP = "LAB-001";

/** An expense that the driver reported and nobody has decided. */
export const claimed = (requestId: string, overrides: Partial<SubmitExpense> = {}, seconds = 0) => {
  const { tripId = TRIP } = overrides;
  return event(submitExpense({ requestId, ...overrides, tripId }), seconds, {
    actor: sampleExpenseDriver,
    trip: expenseTrip(tripId),
  });
};

/** Fuel that the driver reported and the office approved. */
export const approvedFuel = (requestId: string, amountPesos: string, seconds = 0): MoneyEvent[] => [
  claimed(requestId, { amountPesos }, seconds),
  event(reviewExpense({ requestId: `${requestId}-review`, expenseId: requestId }), seconds, {
    actor: sampleExpenseOffice,
  }),
];

const rate = (tripId: string, ratePesos: string) => [{ sourceLineId: `line-${tripId}`, ratePesos }];

/** The trip charged at this rate for each cubic metre; the first one delivered 6. */
export function charged(ratePesos: string, overrides: Partial<RecordCharges> = {}, seconds = 0) {
  const { tripId = TRIP } = overrides;
  const sheet = {
    requestId: `charge-${tripId}`,
    tripId,
    expectedTripVersion: 1,
    rates: rate(tripId, ratePesos),
  };
  return event(recordCharges({ ...sheet, ...overrides }), seconds, {
    actor: sampleExpenseOffice,
    chargeTrip: sampleChargeTrip(tripId),
  });
}

/** That charge corrected by the owner to another rate. */
export function corrected(ratePesos: string, overrides: Partial<CorrectCharges> = {}, seconds = 0) {
  const { tripId = TRIP } = overrides;
  const sheet = { chargeId: `charge-${tripId}`, tripId, rates: rate(tripId, ratePesos) };
  return event(correctCharges({ ...sheet, ...overrides }), seconds, {
    actor: sampleExpenseOwner,
    chargeTrip: sampleChargeTrip(tripId),
  });
}

const [receiptCustomer] = receiptCustomers;
const ofCustomer = { customerId: receiptCustomer!.id };

/** The opening balance of the trip's customer: what they owed, and what the company held of theirs. */
export const opened = (overrides: Partial<CustomerOpening> = {}) =>
  event(customerOpening({ ...ofCustomer, ...overrides }), 0, {
    actor: sampleExpenseOwner,
    receiptCustomer: receiptCustomer!,
  });

/** A payment of that customer, known by its reference. */
export const paid = (reference: string, amountPesos: string, seconds = 0) =>
  event(recordReceipt({ requestId: reference, reference, amountPesos, ...ofCustomer }), seconds, {
    actor: sampleExpenseOffice,
    receiptCustomer: receiptCustomer!,
  });

/** Sets how much of that payment settles the trip's charge. */
export const applied = (receiptId: string, totalAppliedPesos: string, seconds = 0) =>
  event(
    allocateReceipt({
      requestId: `application-${seconds}`,
      chargeId: `charge-${TRIP}`,
      receiptId,
      totalAppliedPesos,
      ...ofCustomer,
    }),
    seconds,
    {
      actor: sampleExpenseOffice,
      receiptCustomer: receiptCustomer!,
      chargeTrip: sampleChargeTrip(TRIP),
    },
  );
