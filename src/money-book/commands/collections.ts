/*
 * Takes a driver's claim of money collected from a customer and the office's decision on it. A
 * claim is stored as pending at version 1 and reserves its reference; a review moves it to
 * approved or rejected at version 2, and an approval also produces a customer receipt. Both
 * commands must name the book's current revision, and their signatures share the same leading
 * details. The reference stays reserved whatever the decision, so a rejected claim has to be sent
 * again under a new one.
 */
import { isIdentifier } from "../../basics/identifiers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { requireRoom } from "../book/full-book";
import { requireCost } from "../cost-error";
import type { ReviewCollection, SubmitCollection } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { CollectionRecord } from "../model/records";
import { collectionSource, validateClaim } from "../receipts/collection-claim";
import { addCustomerReceipt } from "../receipts/customer-receipt";
import { receiptSourceEvent } from "../receipts/posted-receipt";
import { receiptReferenceKey, REPORT_AGAIN, requireNewReference } from "../receipts/references";
import { cashDriverSignature, receiptCustomerSignature } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

type CollectionEvent = MoneyEvent<SubmitCollection | ReviewCollection>;

/**
 * Both rules return the same two kinds, so claims and reviews are counted together.
 */
const countedAs = () => ["submit-collection", "review-collection"] as const;

export const submitCollection: CommandRule<SubmitCollection> = {
  openToDrivers: true,
  capacity: "collectionEvents",
  countedAs,
  needs: ["C"],

  check(state, event) {
    // The amount it returns is ignored here; `apply` calls it again to store that amount.
    validateClaim(event, companyOf(state));
  },

  apply(state, event, limits) {
    const { actor, command, at, receiptCustomer } = event;
    const head = state.head();
    requireCurrent(state, event);
    const isFull = "Local collection capacity reached. Existing claims can still be reviewed";
    // A limit on claims alone, beside the shared one of the rule. Reviews do not pass through it,
    // so a book full of claims can still have them decided.
    requireRoom(head.collections, limits, "collectionClaims", isFull);
    const reference = receiptReferenceKey(command.reference);
    // Looks among claims and among receipts, because the same money could have been entered either
    // way. The key ignores differences of case and spacing, so “cr  7” meets “CR 7”.
    requireNewReference(
      state.key("collection-ref", reference) || state.key("receipt-ref", reference),
      command.reference,
      "Collection reference already recorded. Review the original report or receipt",
      REPORT_AGAIN,
    );

    // The driver is the actor who sends the claim, and the customer is kept as they stood then,
    // not looked up again later.
    const collection: CollectionRecord = {
      id: command.requestId,
      companyId: head.companyId,
      driverId: actor.userId,
      tripId: command.tripId,
      customer: receiptCustomer!,
      command,
      amountCentavos: validateClaim(event, head.companyId),
      submittedAt: at,
      status: "pending",
      version: 1,
      decision: null,
    };
    state.put("collection", collection.id, collection);
    // Reserved at once, while the claim is still pending. A review does not release it, even when
    // it rejects the claim.
    state.setKey("collection-ref", reference, { id: collection.id, index: head.size });
    // The raised count is what the next claim is measured against. A review does not raise it, as
    // it adds no claim.
    return { collections: head.collections + 1 };
  },

  signature(event) {
    const { command } = event;
    return signatureOf([
      ...sharedDetails(event),
      command.tripId,
      command.customerId,
      command.amountPesos,
      command.receivedDate,
      command.method,
      command.reference,
      command.note,
    ]);
  },

  // A report of any date is taken, so that the office can look at it and reject it.
  transactionDate: () => null,
};

/**
 * Approving a claim makes a customer receipt of it and, if it was paid in cash, adds the money to the
 * driver's cash.
 */
export const reviewCollection: CommandRule<ReviewCollection> = {
  capacity: "collectionEvents",
  countedAs,
  needs: ["C"],

  check(state, event) {
    collectionSource(state, event);
  },

  apply(state, event) {
    const { actor, command, at } = event;
    requireCurrent(state, event);
    const collection = state.entity("collection", command.collectionId);
    // Status and version together make sure that a claim is decided once: after the first review
    // it is no longer pending, and its version has gone from 1 to 2.
    requireCost(
      collection?.status === "pending" && collection.version === command.expectedVersion,
      "Collection already reviewed or changed",
    );
    const { decision: status, note } = command;
    // Replaces the record under the same ID. The spread keeps the claim as the driver sent it, and
    // only status, version and decision change.
    state.put("collection", collection.id, {
      ...collection,
      status,
      version: collection.version + 1,
      decision: { id: command.requestId, by: actor.userId, at, note, status },
    });
    const receipt = receiptSourceEvent(state, event);
    // A rejection yields no receipt event, so nothing beyond the decision is stored. For an
    // approval, the claim's ID ties the new receipt to its source.
    return receipt ? addCustomerReceipt(state, receipt, collection.id) : {};
  },

  signature(event) {
    const { command } = event;
    return signatureOf([
      ...sharedDetails(event),
      command.collectionId,
      command.expectedVersion,
      command.decision,
      command.note,
      command.verified,
    ]);
  },

  // Three outcomes: the claim's received date for an approval, null for the rejection of a known
  // claim, so that a wrong date cannot block it, and undefined if the claim cannot be found.
  transactionDate(state, { command: { collectionId, decision } }) {
    // A malformed ID is turned away before it is used for a lookup.
    if (!isIdentifier(collectionId)) return undefined;
    const collection = state.entity("collection", collectionId);
    // The claim must exist for a rejection to give null; rejecting an unknown one falls through to
    // undefined.
    return collection && decision === "rejected" ? null : collection?.command.receivedDate;
  },
  // A rejected report keeps its reference, so the next one needs another.
  dateIsMendedBy:
    "reject this report, and have the driver send it again with the true day and another reference",
};

/**
 * Called before anything is stored, by claims and reviews alike. The revision must match exactly,
 * so an entry of any other kind made in between also forces a new read.
 */
function requireCurrent(state: BookState, { command, at }: CollectionEvent): void {
  const { revision, maxAt } = state.head();
  requireCost(command.expectedRevision === revision, "Collection records changed. Read local records first");
  requireCost(notBefore(maxAt, at), "Collection cannot precede recorded evidence");
}

/**
 * The part of the signature that reports and reviews have in common: who, when, and the trip, customer and
 * driver as they stood.
 */
function sharedDetails({ actor, command, at, collectionTrip, receiptCustomer, cashDriver }: CollectionEvent) {
  const trip = collectionTrip!;
  // Time and trip state are part of the request's identity: the same claim under the same ID
  // counts as different if its time has changed, or if the trip has since ended or gone to another
  // driver.
  return [
    actor.userId,
    actor.companyId,
    at,
    command.kind,
    command.requestId,
    command.expectedRevision,
    [trip.id, trip.companyId, trip.active, trip.driverId, trip.customerId],
    receiptCustomerSignature(receiptCustomer!),
    cashDriverSignature(cashDriver!),
  ];
}
