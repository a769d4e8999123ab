/*
 * Checks a driver's report of collected money and the office's later review of it. Both kinds of
 * event pass through the same context check, which ties the trip, driver and customer together. A
 * review then fetches the original claim from the book's events and validates it again with the
 * claim's own facts, before comparing it with the facts that came with the review. Nothing is
 * written here: failures throw, and success returns the claim event or its amount.
 */
import { isCanonicalTime } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { authorizeExpense, expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { ReviewCollection, SubmitCollection } from "../model/commands";
import { isEventOf, type MoneyEvent } from "../model/events";
import type { CollectionTripFacts, DriverFacts } from "../model/snapshots";
import type { Centavos } from "../money";
import { validateCashDriver } from "../subjects";
import { validateCustomerReceipt } from "./customer-receipt";

/**
 * Finds the claim that a review is about. Checks that the claim was valid when it was made, and still fits
 * the trip, driver and customer.
 */
export function collectionSource(
  state: BookState,
  event: MoneyEvent<ReviewCollection>,
): MoneyEvent<SubmitCollection> {
  const { command, at, receiptCustomer } = event;
  const companyId = companyOf(state);
  const { trip, driver } = validateContext(event, companyId);
  expenseId(command.collectionId);
  expenseText(command.note, "Collection review reason");
  const approving = command.decision === "approved";
  requireCost(
    command.expectedVersion === 1 && (approving || command.decision === "rejected"),
    "Invalid collection review",
  );
  // Approval needs `verified` to be exactly true. A rejection may carry true or false, but leaving
  // the value out is refused for both decisions.
  requireCost(
    command.verified === true || (command.verified === false && !approving),
    "Verify actual receipt and custodian before approval",
    "verified",
  );

  const claim = state.event(command.collectionId)?.event;
  requireCost(claim && isEventOf(claim, "submit-collection"), "Original collection unavailable");
  // The claim is judged by the facts and time stored in its own event, so its received date is
  // compared with the day it was submitted, not the day of review. This also proves that its actor
  // is the driver, which the next check relies on when it compares `claim.actor.userId`.
  validateClaim(claim, companyId);
  requireCost(
    trip.id === claim.command.tripId &&
      driver.id === claim.actor.userId &&
      receiptCustomer?.companyId === companyId &&
      receiptCustomer.active === true &&
      receiptCustomer.id === claim.command.customerId,
    "Collection review source mismatch",
  );
  requireCost(notBefore(claim.at, at), "Review cannot precede collection submission");
  return claim;
}

/** Checks a driver's report of money received on a trip, and returns its amount. */
export function validateClaim(event: MoneyEvent<SubmitCollection>, companyId: string): Centavos {
  const { actor, command } = event;
  const { trip, driver } = validateContext(event, companyId);
  requireCost(
    actor.role === "driver" && actor.userId === driver.id,
    "Only the assigned driver can submit this collection",
  );
  requireCost(
    command.tripId === trip.id && command.customerId === trip.customerId,
    "Collection source mismatch",
  );
  // Lets the claim go through the same rules as an office receipt. `verified` is set just to
  // satisfy those rules; this copy isn't stored and doesn't count as the office's confirmation.
  const asReceipt = { ...command, kind: "record-customer-receipt", verified: true } as const;
  return validateCustomerReceipt({ ...event, command: asReceipt }, companyId);
}

/** Checks that trip, driver and customer belong together at the time of the event. */
function validateContext(
  event: MoneyEvent<SubmitCollection | ReviewCollection>,
  companyId: string,
): { trip: CollectionTripFacts; driver: DriverFacts } {
  const { actor, command, at, collectionTrip: trip, receiptCustomer, cashDriver: driver } = event;
  // The third argument is true for a review and false for a driver's submission.
  authorizeExpense(actor, companyId, command.kind === "review-collection");
  expenseId(command.requestId);
  requireCost(isWhole(command.expectedRevision, 0), "Invalid collection revision");
  validateCashDriver(driver, companyId);
  requireCost(
    trip &&
      trip.companyId === companyId &&
      trip.active === true &&
      trip.driverId === driver.id &&
      trip.customerId === receiptCustomer?.id,
    "Current collection trip, driver and customer must match",
  );
  expenseId(trip.id);
  expenseId(trip.customerId);
  requireCost(isCanonicalTime(at), "Invalid collection event time");
  return { trip, driver };
}
