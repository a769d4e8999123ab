import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { openingSubject } from "../book/activity";
import { companyOf, notBefore, ownerBefore, placeOf, type BookState } from "../book/book-state";
import { authorizeExpense, expenseDate, expenseText, requireDay } from "../checks";
import { CostError, requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { parsePesos, sumCentavos } from "../money";
import { openingParts } from "../receipts/opening-parts";
import { isReference, receiptReferenceKey, requireNewReference } from "../receipts/references";
import {
  cashDriverSignature,
  receiptCustomerSignature,
  validateCashDriver,
  validateReceiptCustomer,
} from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Short enough that the ids of the opening's parts, which contain this one, are still valid. */
const LONGEST_REQUEST_ID = 70;

/** The balance that a customer or driver had before the company kept its money in the book. */
export const recordOpening: CommandRule<RecordOpening> = {
  capacity: "openings",
  check: validateOpeningOn,

  apply(state, { command }) {
    requireCost(
      command.expectedRevision === state.head().revision,
      "Opening records changed. Read original records first.",
    );
  },

  signature({ actor, command, at, receiptCustomer, cashDriver }) {
    return signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.expectedRevision,
      command.cutoverDate,
      command.reference,
      command.note,
      command.verified,
      command.target,
      ...(command.target === "customer"
        ? [
            command.customerId,
            command.debtPesos,
            command.depositPesos,
            command.creditPesos,
            receiptCustomerSignature(receiptCustomer!),
          ]
        : [command.driverId, command.custodyPesos, cashDriverSignature(cashDriver!)]),
    ]);
  },
};

/**
 * Judges an opening by what the book held before it. So the answer is the same when it is posted, repeated
 * and replayed.
 */
export function validateOpeningOn(state: BookState, event: MoneyEvent<RecordOpening>): void {
  const { actor, command, at, receiptCustomer, cashDriver } = event;
  const company = companyOf(state);
  authorizeExpense(actor, company, true);
  requireCost(actor.role === "owner", "Only the owner can approve opening balances");
  expenseId(command.requestId);
  requireCost(command.requestId.length <= LONGEST_REQUEST_ID, "Opening request identifier too long");
  requireCost(
    command.target === "customer" || command.target === "driver",
    "Choose customer or driver opening",
  );
  requireCost(isWhole(command.expectedRevision, 0), "Invalid opening revision");
  requireCost(isCanonicalTime(at), "Invalid opening time");
  validateOpeningEntries(command, manilaDate(at));
  if (command.target === "customer") {
    validateReceiptCustomer(receiptCustomer, company);
    requireCost(command.customerId === receiptCustomer.id, "Opening customer mismatch");
  } else {
    validateCashDriver(cashDriver, company);
    requireCost(command.driverId === cashDriver.id, "Opening driver mismatch");
  }
  requireNothingBefore(state, command, at);
}

/** Checks what the owner entered. */
export function validateOpeningEntries(command: RecordOpening, today: string): void {
  expenseDate(command.cutoverDate);
  requireDay(command.cutoverDate <= today, "Cutover cannot be in the future.", today);
  requireCost(
    isReference(command.reference),
    "Use an opening reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(command.note, "Opening evidence note");
  requireCost(command.verified === true, "Verify the original opening records", "verified");
  if (command.target === "customer") sumCentavos(openingParts(command).map((part) => part.amount));
  else parsePesos(command.custodyPesos, "custody");
}

/** All openings of a company have the same date. */
export function requireSameCutover(established: string | null, { cutoverDate }: RecordOpening): void {
  requireCost(
    established === null || established === cutoverDate,
    "Use the established company cutover date",
    "date",
  );
}

/** Refuses money from before the cutover date, because the opening balance counts it already. */
export function requireAfterCutover(
  date: unknown,
  cutoverDate: string,
  next = "have it entered again with the true one",
): void {
  if (typeof date === "string" && date >= cutoverDate) return;
  throw new CostError(
    "Transaction date precedes the approved cutover",
    `This money is dated before the opening balance of ${cutoverDate}, which speaks for that time already. If its day is wrong, ${next}.`,
    "date",
  );
}

/** Refuses a second opening, and one for a customer or driver who has money records already. */
export function requireNoHistory(isOpened: boolean, isActive: boolean): void {
  if (isOpened) {
    const refusal = "Opening already approved for this customer or driver";
    throw new CostError(refusal, `${refusal}.`);
  }
  if (isActive) {
    throw new CostError(
      "Opening must be approved before this customer or driver has financial activity",
      "This customer or driver has money records already, and an opening balance can only come before them. A reported payment counts from when somebody first opened it for review, also if it was rejected.",
    );
  }
}

/**
 * A customer or driver has one opening, before any other money record, and all openings of a company have the
 * same date.
 */
function requireNothingBefore(state: BookState, command: RecordOpening, at: string): void {
  const { index, maxAtBefore } = placeOf(state, command.requestId);
  const { cutover } = state.head();
  requireSameCutover(cutover && cutover.index < index ? cutover.date : null, command);
  const subject = openingSubject(command);
  const sameReference = ownerBefore(state, "opening-ref", receiptReferenceKey(command.reference), index);
  const sameSubject = ownerBefore(state, "opening-of", subject, index);
  requireNewReference(
    sameReference && !(sameSubject && sameReference.index > sameSubject.index),
    command.reference,
    "Opening reference already recorded",
  );
  requireNoHistory(Boolean(sameSubject), Boolean(ownerBefore(state, "activity", subject, index)));
  requireCost(notBefore(maxAtBefore, at), "Opening cannot precede existing evidence");
}
