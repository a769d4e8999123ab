import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { openingSubject } from "../book/activity";
import { companyOf, notBefore, ownerBefore, placeOf, type BookState } from "../book/book-state";
import { authorizeExpense, expenseDate, expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { parsePesos, sumCentavos } from "../money";
import { openingParts } from "../receipts/opening-parts";
import { isReference, receiptReferenceKey } from "../receipts/references";
import {
  cashDriverSignature,
  receiptCustomerSignature,
  validateCashDriver,
  validateReceiptCustomer,
} from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Leaves room for the ids of the opening's parts, which are identifiers too. */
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

/** Judges an opening by what the book held before it: the same at its posting, when it is repeated and in a replay. */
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
  expenseDate(command.cutoverDate);
  requireCost(command.cutoverDate <= manilaDate(at), "Cutover cannot be in the future");
  requireCost(
    isReference(command.reference),
    "Use an opening reference of 1–60 letters, numbers, spaces, /, _ or -.",
  );
  expenseText(command.note, "Opening evidence note");
  requireCost(command.verified === true, "Verify the original opening records");
  if (command.target === "customer") {
    validateReceiptCustomer(receiptCustomer, company);
    requireCost(command.customerId === receiptCustomer.id, "Opening customer mismatch");
    sumCentavos(openingParts(command).map((part) => part.amount));
  } else {
    validateCashDriver(cashDriver, company);
    requireCost(command.driverId === cashDriver.id, "Opening driver mismatch");
    parsePesos(command.custodyPesos);
  }
  requireNothingBefore(state, command, at);
}

/** An opening speaks for all the time before the book: one for each subject, at one date for the company. */
function requireNothingBefore(state: BookState, command: RecordOpening, at: string): void {
  const { index, maxAtBefore } = placeOf(state, command.requestId);
  const { cutover } = state.head();
  requireCost(
    !cutover || cutover.index >= index || cutover.date === command.cutoverDate,
    "Use the established company cutover date",
  );
  const subject = openingSubject(command);
  const sameReference = ownerBefore(state, "opening-ref", receiptReferenceKey(command.reference), index);
  const sameSubject = ownerBefore(state, "opening-of", subject, index);
  requireCost(
    !sameReference || (sameSubject && sameReference.index > sameSubject.index),
    "Opening reference already recorded",
  );
  requireCost(!sameSubject, "Opening already approved for this customer or driver");
  requireCost(
    !ownerBefore(state, "activity", subject, index),
    "Opening must be approved before this customer or driver has financial activity",
  );
  requireCost(notBefore(maxAtBefore, at), "Opening cannot precede existing evidence");
}
