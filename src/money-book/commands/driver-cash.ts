/*
 * Judges one entry of a driver's cash before it joins the book. The check validates the people,
 * amount, dates and evidence, and for an expense payment also the expense behind it. Apply then
 * compares the revisions that the user saw with the current ones. It writes no record of its own,
 * since the cash fold takes in the event within the same step, which is why the rule lists that
 * fold as needed.
 */
import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, type BookState } from "../book/book-state";
import { CASH_ACTIONS } from "../book/limits";
import { authorizeExpense, expenseDate, expenseText, requireDay } from "../checks";
import { requireCost } from "../cost-error";
import { approvedDriverExpense } from "../costs/driver-expense";
import { expenseId } from "../identifier";
import type { RecordDriverCash } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { parsePesos, type Centavos } from "../money";
import { isReference } from "../receipts/references";
import { cashDriverSignature, validateCashDriver } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Company cash that a driver took, gave back, spent or counted. The cash fold keeps the balance. */
export const recordDriverCash: CommandRule<RecordDriverCash> = {
  capacity: "cashPerAction",
  // An advance counts as "cash:advance" and a handover as "cash:handover", so each action has the
  // whole limit to itself.
  countedAs: ({ action }) => [`cash:${action}`],
  needs: ["C"],

  check(state, event) {
    validateCashEvent(state, event);
  },

  apply(state, { command }) {
    requireCost(
      command.expectedRevision === state.head().revision,
      "Cash records changed. Read local records before saving",
    );
    // Entries without an expense pass. For a payment, any change of the expense since the user
    // read it raises its version and stops the posting here.
    requireCost(
      command.expenseId === undefined ||
        state.entity("expense", command.expenseId)?.version === command.expectedExpenseVersion,
      "Expense source changed. Review current records",
    );
  },

  signature: ({ actor, command, at, cashDriver }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.driverId,
      command.action,
      command.expectedRevision,
      command.amountPesos,
      command.occurredDate,
      command.reference,
      command.note,
      command.verified,
      command.expenseId,
      command.expectedExpenseVersion,
      cashDriverSignature(cashDriver!),
    ]),

  // The cutover is compared with the day the cash moved, so an old movement can't slip in by being
  // posted late.
  transactionDate: (_state, { command }) => command.occurredDate,
};

/** Checks a movement or count of a driver's cash, and returns its amount. */
export function validateCashEvent(state: BookState, event: MoneyEvent<RecordDriverCash>): Centavos {
  const { actor, command, at, cashDriver } = event;
  const companyId = companyOf(state);
  authorizeExpense(actor, companyId, true);
  validateCashDriver(cashDriver, companyId);
  expenseId(command.requestId);
  expenseId(command.driverId);
  requireCost(
    command.driverId === cashDriver.id && CASH_ACTIONS.includes(command.action),
    "Choose driver and cash action",
  );
  requireCost(isWhole(command.expectedRevision, 0), "Invalid cash revision");
  requireCost(isCanonicalTime(at), "Invalid cash event time");
  const amountCentavos = parsePesos(command.amountPesos);
  // A count may be zero, because an empty hand is a valid finding. The other actions move money
  // and need an amount.
  requireCost(
    amountCentavos > 0 || command.action === "count",
    "Cash movement must be greater than zero",
    "amount",
  );
  expenseDate(command.occurredDate);
  // The day is taken in Manila: 17:00 UTC on 1 March is already 2 March there, so that date isn't
  // in the future.
  const today = manilaDate(at);
  requireDay(command.occurredDate <= today, "Cash date cannot be in the future.", today);
  // A count is compared with the balance at posting, so a count of another day would be measured
  // against the wrong figure.
  requireDay(
    command.action !== "count" || command.occurredDate === today,
    "Cash counts must be observed today against current records.",
    today,
  );
  requireCost(
    isReference(command.reference),
    "Use a cash reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(command.note, "Cash verification note");
  requireCost(command.verified === true, "Confirm the actual cash evidence", "verified");
  requirePaidExpense(state, command, amountCentavos);
  return amountCentavos;
}

/** The action "expense" pays one approved expense of the driver in full. No other action may name an expense. */
function requirePaidExpense(state: BookState, command: RecordDriverCash, amountCentavos: Centavos): void {
  // Both fields must be absent, or a movement could point at an expense that it doesn't pay.
  if (command.action !== "expense") {
    requireCost(
      command.expenseId === undefined && command.expectedExpenseVersion === undefined,
      "Expense source belongs only to expense payment",
    );
    return;
  }
  expenseId(command.expenseId);
  requireCost(isWhole(command.expectedExpenseVersion, 1), "Invalid expense source version");
  const expense = approvedDriverExpense(state, command.expenseId, command.driverId, "company_funds");
  // Without a matching approved expense the left side is undefined, which equals no amount. One
  // message therefore covers a missing expense, another driver's and a wrong sum.
  requireCost(
    expense?.amountCentavos === amountCentavos,
    "Approved same-driver company-cash expense and exact full amount required",
  );
  // Paying on the day of the expense is allowed. Dates written year first compare correctly as
  // text.
  requireCost(command.occurredDate >= expense.incurredDate, "Cash payment cannot precede expense date");
}
