/*
 * Decides whether money paid back to a driver for a personally funded expense may be recorded. The
 * validator behind `check` holds the event against the driver's approved expense and hands back
 * the new total with that expense, though `check` uses it only for its refusals. `apply` then
 * compares the versions the command was written against with the book as it stands, and changes
 * nothing itself. `signature` reduces the event to its identifying values.
 */
import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, type BookState } from "../book/book-state";
import { authorizeExpense, expenseDate, expenseText, isPaymentMethod } from "../checks";
import { requireCost } from "../cost-error";
import { approvedDriverExpense } from "../costs/driver-expense";
import { expenseId } from "../identifier";
import type { RecordReimbursement } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { ExpenseRecord } from "../model/records";
import { parsePesos, type Centavos } from "../money";
import { isReference } from "../receipts/references";
import { cashDriverSignature, validateCashDriver } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Money paid back to a driver for an expense out of their own pocket. It never was driver cash. */
export const recordReimbursement: CommandRule<RecordReimbursement> = {
  capacity: "reimbursements",
  needs: ["M"],

  check(state, event) {
    validateReimbursement(state, event);
  },

  // The head revision reveals a change anywhere in the book, the expense version a change of this
  // expense. An expense that isn't there gives undefined, which matches no version that
  // `validateReimbursement` admits.
  apply(state, { command }) {
    requireCost(
      command.expectedRevision === state.head().revision &&
        command.expectedExpenseVersion === state.entity("expense", command.expenseId)?.version,
      "Personal expense or payable changed. Read local records before saving.",
    );
  },

  // The total goes in as typed, not as parsed centavos. A field left out of this list could differ
  // between two events without the signature showing it.
  signature: ({ actor, command, at, cashDriver }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.driverId,
      command.expenseId,
      command.expectedExpenseVersion,
      command.expectedRevision,
      command.totalReimbursedPesos,
      command.paidDate,
      command.method,
      command.reference,
      command.note,
      command.verified,
      cashDriverSignature(cashDriver!),
    ]),

  transactionDate: (_state, { command }) => command.paidDate,
};

/** Checks a payment to a driver, and returns the expense it is for with the new total paid back on it. */
export function validateReimbursement(
  state: BookState,
  event: MoneyEvent<RecordReimbursement>,
): { target: Centavos; record: ExpenseRecord } {
  const { actor, command, at, cashDriver } = event;
  const companyId = companyOf(state);
  authorizeExpense(actor, companyId, true);
  validateCashDriver(cashDriver, companyId);
  expenseId(command.requestId);
  expenseId(command.driverId);
  expenseId(command.expenseId);
  requireCost(command.driverId === cashDriver.id, "Reimbursement driver mismatch");
  // A revision may be 0, but the versions of an expense start at 1.
  requireCost(
    isWhole(command.expectedRevision, 0) && isWhole(command.expectedExpenseVersion, 1),
    "Invalid reimbursement version",
  );
  requireCost(isCanonicalTime(at), "Invalid reimbursement time");
  // This is the total paid back so far, not the single payment: after ₱300, a further ₱200 is
  // entered as 500 and becomes 50,000 centavos.
  const target = parsePesos(command.totalReimbursedPesos);
  requireCost(target > 0, "Reimbursed total must be greater than zero", "amount");
  // Null also when the approved expense no longer equals the claim: one claimed at ₱500 that now
  // stands at ₱450 is refused here, before any amount is compared.
  const record = approvedDriverExpense(state, command.expenseId, command.driverId, "personal_funds");
  requireCost(record, "Approved same-driver personal expense required");
  requireCost(
    target <= record.amountCentavos,
    "Reimbursement exceeds the approved personal expense",
    "amount",
  );
  expenseDate(command.paidDate);
  // Both ends are allowed. "Today" is the Manila day of the event's own time, not of the clock
  // during the check: 17:00 UTC already belongs to the next day there.
  requireCost(
    record.incurredDate <= command.paidDate && command.paidDate <= manilaDate(at),
    "Payment date must be between expense date and today",
    "date",
  );
  requireCost(isPaymentMethod(command.method), "Choose cash or bank transfer", "method");
  requireCost(
    isReference(command.reference),
    "Use a payment reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(command.note, "Payment verification note");
  requireCost(command.verified === true, "Verify the actual reimbursement payment", "verified");
  return { target, record };
}
