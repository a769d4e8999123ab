/*
 * Names the rows that a step of the book needs, so that they can be loaded before the step runs on
 * them. `stepPlan` turns an event into a function that makes its requests through `reads`: first
 * those common to events of many kinds, then those of the command's own entry in `PLANS`. Some
 * answers lead to further rows, such as from a charge to its applications and on to their
 * receipts. A plan must therefore cope with an answer that is absent, and it leaves all refusing
 * to the step.
 */
import { activitySubjects, cutoverSubjects, openingSubject } from "../../money-book/book/activity";
import type { KeyKind } from "../../money-book/book/book-state";
import type { CommandKind, CommandTypes } from "../../money-book/model/commands";
import { isEventOf, type MoneyEvent } from "../../money-book/model/events";
import { receiptReferenceKey } from "../../money-book/receipts/references";
import type { ReadPlan, Reads } from "../ports";

/**
 * A plan returns nothing: its whole effect is the calls it makes on `reads`. The kind ties each
 * entry to the command type that it handles.
 */
type Plan<Kind extends CommandKind> = (reads: Reads, event: MoneyEvent<CommandTypes[Kind]>) => void;

/** The one row that keeps a total of the whole company. */
const COMPANY = "company";

/**
 * What the step of each command reads: its own checks, the folds that take its event in, and the lines
 * and figures that follow from it.
 */
const PLANS: { readonly [Kind in CommandKind]: Plan<Kind> } = {
  submit(reads, { command }) {
    for (const { id } of command.attachments ?? []) reads.key("photo", id);
  },

  review: (reads, { command }) => readExpense(reads, command.expenseId),
  "allocate-fuel": (reads, { command }) => readExpense(reads, command.expenseId),
  "reverse-fuel": (reads, { command }) => readExpense(reads, command.expenseId),

  "set-coverage"(reads, { command: { tripId, category } }) {
    // The command names only the trip, so the list of the trip's expenses has to be read before
    // the expenses themselves.
    for (const id of reads.children("expense", tripId)) reads.entity("expense", id);
    reads.entity("coverage-latest", `${tripId}/${category}`);
  },

  "record-charges"(reads, { command, chargeTrip }) {
    reads.key("charge-trip", command.tripId);
    // The report's key can be asked for only when the event carries the trip that was charged.
    if (chargeTrip) reads.key("charge-report", chargeTrip.report.id);
  },

  "correct-charges"(reads, { command: { chargeId } }) {
    readCharge(reads, chargeId);
    // New rates can release money that was already applied, so the plan follows each application
    // to its receipt. One application that is found adds seven requests: its active mark, itself,
    // the four of `readFund` and the pair.
    for (const id of reads.children("correction", chargeId)) reads.entity("correction", id);
    for (const id of reads.children("application", chargeId)) {
      reads.entity("application-active", id);
      const application = reads.entity("application", id);
      // Without the application its receipt is unknown, so there is nothing further to name for
      // it.
      if (!application) continue;
      readFund(reads, application.receiptId);
      reads.entity("pair", `${application.receiptId}/${chargeId}`);
    }
  },

  "record-customer-receipt": (reads, { command }) => readReceiptReference(reads, command.reference),
  "submit-collection": (reads, { command }) => readReceiptReference(reads, command.reference),

  "allocate-receipt"(reads, { command: { receiptId, chargeId } }) {
    readFund(reads, receiptId);
    readCharge(reads, chargeId);
    reads.entity("pair", `${receiptId}/${chargeId}`);
  },

  "record-driver-cash"(reads, { command }) {
    readReference(reads, "cash-ref", command.reference);
    reads.entity("driver-cash", command.driverId);
    // Cash that is not tied to an expense needs only its reference and the driver's latest entry.
    if (command.expenseId === undefined) return;
    readApprovedExpense(reads, command.expenseId);
    reads.key("cash-expense-paid", command.expenseId);
  },

  "review-collection"(reads, { command, cashDriver }) {
    // The reference to look up is the one in the driver's claim, so the claim's event has to be
    // read first. Without a claim, the plan ends after the review key and the entities.
    const claim = readCollection(reads, command.collectionId);
    reads.entity("collection", command.collectionId);
    if (cashDriver) reads.entity("driver-cash", cashDriver.id);
    if (!claim) return;
    readReceiptReference(reads, claim.command.reference);
    readReference(reads, "cash-ref", claim.command.reference);
  },

  "record-reimbursement"(reads, { command }) {
    readApprovedExpense(reads, command.expenseId);
    readReference(reads, "reimbursement-ref", command.reference);
    reads.entity("reimbursed", command.expenseId);
    reads.entity("reimbursement-total", COMPANY);
  },

  "record-refund"(reads, { command }) {
    readFund(reads, command.receiptId);
    readReference(reads, "refund-ref", command.reference);
    reads.entity("refund-total", COMPANY);
    // Money that a driver collected is followed to the claim it came from.
    const posted = reads.event(command.receiptId)?.event;
    if (posted && isEventOf(posted, "review-collection")) readCollection(reads, posted.command.collectionId);
  },

  "record-opening"(reads, { command }) {
    // `stepPlan` leaves openings out of its pass over subjects, so both keys of the subject are
    // asked for here.
    const subject = openingSubject(command);
    readReference(reads, "opening-ref", command.reference);
    reads.key("opening-of", subject);
    reads.key("activity", subject);
    if (command.target === "driver") reads.entity("driver-cash", command.driverId);
  },

  "record-writeoff": (reads, { command }) => readAdjusted(reads, command),

  "reverse-writeoff"(reads, { command }) {
    readAdjusted(reads, command);
    // A reversal needs the write-off it undoes as well as the charge: its event, its record and
    // whether it is still active.
    reads.event(command.writeOffId);
    reads.entity("writeoff", command.writeOffId);
    reads.entity("writeoff-active", command.writeOffId);
  },
};

/** What the book's step of this event reads, whether it takes the event or refuses it. */
export function stepPlan(event: MoneyEvent): ReadPlan {
  const { kind, requestId } = event.command;
  // The customer comes from the receipt if there is one, or else from the charged trip. With
  // neither, no customer's figures are asked for here.
  const customer = event.receiptCustomer ?? event.chargeTrip?.customer;
  // An unknown kind has no plan: the step will refuse it.
  const plan = Object.hasOwn(PLANS, kind) ? (PLANS[kind] as Plan<CommandKind>) : null;
  return (reads) => {
    // This row already exists when an earlier event has used the same id.
    reads.event(requestId);
    if (customer) reads.summary("customer", customer.id);
    if (event.cashDriver) reads.summary("driver", event.cashDriver.id);
    if (kind !== "record-opening") {
      for (const subject of cutoverSubjects(event)) reads.key("opening-of", subject);
      // Only the first event of a subject writes this key.
      for (const subject of activitySubjects(event)) reads.key("activity", subject);
    }
    plan?.(reads, event);
  };
}

function readExpense(reads: Reads, expenseId: string) {
  reads.event(expenseId);
  reads.entity("expense", expenseId);
  reads.entity("expense-touches", expenseId);
}

function readApprovedExpense(reads: Reads, expenseId: string) {
  readExpense(reads, expenseId);
  reads.key("expense-approval", expenseId);
}

/** A receipt, or a part of an opening balance that there is money in. */
function readFund(reads: Reads, fundId: string) {
  // The caller need not know which of the two the id belongs to: both kinds are asked for under
  // it, and one may have no row.
  reads.entity("receipt", fundId);
  reads.entity("opening-source", fundId);
  reads.entity("fund", fundId);
  reads.entity("fund-use", fundId);
}

/** A trip's charge, or an opening debt. */
function readCharge(reads: Reads, chargeId: string) {
  // As with funds, the same id is tried as a charge and as part of an opening balance, next to its
  // state and its use.
  reads.entity("charge", chargeId);
  reads.entity("opening-source", chargeId);
  reads.entity("charge-state", chargeId);
  reads.entity("charge-use", chargeId);
}

function readAdjusted(reads: Reads, { chargeId, reference }: { chargeId: string; reference: string }) {
  readCharge(reads, chargeId);
  readReference(reads, "writeoff-ref", reference);
  reads.entity("writeoff-total", COMPANY);
}

/** The claim that a driver made of money they collected. */
function readCollection(reads: Reads, collectionId: string) {
  // The review key is asked for even if the id turns out to name no claim. An id of some other
  // kind of event gives null, so callers may pass whatever id a command holds.
  reads.key("collection-review", collectionId);
  const claim = reads.event(collectionId)?.event;
  return claim && isEventOf(claim, "submit-collection") ? claim : null;
}

/**
 * Collections and receipts keep their references under separate kinds of key, so a reference used
 * by either is found only by asking for both.
 */
function readReceiptReference(reads: Reads, reference: string) {
  readReference(reads, "collection-ref", reference);
  readReference(reads, "receipt-ref", reference);
}

function readReference(reads: Reads, kind: KeyKind, reference: string) {
  // The key is made from the reference by `receiptReferenceKey`, not from the raw text. A lookup
  // finds a row only if the key was written in that same form.
  reads.key(kind, receiptReferenceKey(reference));
}
