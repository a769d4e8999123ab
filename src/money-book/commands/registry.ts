/*
 * Joins the command kinds to their rules in one frozen table. `COMMAND_KINDS` and `ruleOf` both
 * read from that table, so a kind added there is listed and found without further changes.
 */
import type { CommandKind, CommandTypes } from "../model/commands";
import { correctCharges } from "./charge-corrections";
import { recordCharges } from "./charges";
import { reviewCollection, submitCollection } from "./collections";
import type { CommandRule } from "./command-rule";
import { setCoverage } from "./coverage";
import { recordDriverCash } from "./driver-cash";
import { reviewExpense, submitExpense } from "./expenses";
import { allocateFuel, reverseFuel } from "./fuel";
import { recordOpening } from "./openings";
import { allocateReceipt } from "./receipt-applications";
import { recordCustomerReceipt } from "./receipts";
import { recordRefund } from "./refunds";
import { recordReimbursement } from "./reimbursements";
import { recordWriteOff, reverseWriteOff } from "./write-offs";

/**
 * Maps each kind to a rule for its own command type. The table is held against this with
 * `satisfies`: a kind left without a rule fails to compile, while the entries keep their exact
 * types.
 */
type CommandRules = { readonly [Kind in CommandKind]: CommandRule<CommandTypes[Kind]> };

/** Every kind of command that a book takes. */
export const COMMANDS = Object.freeze({
  submit: submitExpense,
  review: reviewExpense,
  "allocate-fuel": allocateFuel,
  "reverse-fuel": reverseFuel,
  "set-coverage": setCoverage,
  "record-charges": recordCharges,
  "correct-charges": correctCharges,
  "record-customer-receipt": recordCustomerReceipt,
  "allocate-receipt": allocateReceipt,
  "record-driver-cash": recordDriverCash,
  "submit-collection": submitCollection,
  "review-collection": reviewCollection,
  "record-reimbursement": recordReimbursement,
  "record-refund": recordRefund,
  "record-opening": recordOpening,
  "record-writeoff": recordWriteOff,
  "reverse-writeoff": reverseWriteOff,
}) satisfies CommandRules;

/**
 * In the order of the table. The cast is needed because `Object.keys` is typed as plain strings.
 */
export const COMMAND_KINDS = Object.freeze(Object.keys(COMMANDS) as CommandKind[]);

/**
 * The rule of a kind, which may be any value from outside. So names that every object has, such as
 * "constructor", are no kinds.
 */
export function ruleOf(kind: unknown): CommandRule | undefined {
  // The type is tested first, so a number, null or an object gives undefined and does not throw.
  const known = typeof kind === "string" && Object.hasOwn(COMMANDS, kind);
  // The cast gives up the link between a kind and its command type, so callers must pass the rule
  // an event of the same kind.
  return known ? (COMMANDS as unknown as Record<string, CommandRule>)[kind] : undefined;
}
