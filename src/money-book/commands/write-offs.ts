/*
 * Holds the single rule that both a write-off of a customer's charge and its reversal must pass.
 * Validation goes from the people involved to the entries, then to the charge, and only at the end
 * splits by kind: a write-off needs a positive total, a reversal an earlier write-off of the same
 * charge. The check against a stale revision is left to `apply`, which moves no money.
 */
import { isCanonicalTime } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, type BookState, type WritableBookState } from "../book/book-state";
import { chargeSourceSignature } from "../charges/charged-delivery";
import { requireOwedCharge } from "../charges/owed-charge";
import { authorizeExpense, expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { RecordWriteOff, ReverseWriteOff } from "../model/commands";
import { isEventOf, type MoneyEvent } from "../model/events";
import { parsePesos, type Centavos } from "../money";
import { isReference } from "../receipts/references";
import { receiptCustomerSignature, validateReceiptCustomer } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

export type WriteOffCommand = RecordWriteOff | ReverseWriteOff;

/** What the owner gives up of a charge, and takes back. The settlement fold moves the balances. */
const writeOffs = {
  capacity: "writeOffs",
  countedAs: () => ["record-writeoff", "reverse-writeoff"],
  needs: ["S"],
  check: validateWriteOff,

  // Compares the revision of the whole book, so any event recorded since the owner read the
  // balances causes a refusal, even one about another customer.
  apply(state: WritableBookState, { command }: MoneyEvent<WriteOffCommand>) {
    requireCost(
      command.expectedRevision === state.head().revision,
      "Customer balances changed. Read original adjustments first.",
    );
  },

  // One place in the list holds either the total or the write-off's ID, and the kind listed
  // earlier tells which. Without a delivery, null keeps that place filled.
  signature: ({ actor, command, at, receiptCustomer, chargeTrip }: MoneyEvent<WriteOffCommand>) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.expectedRevision,
      command.customerId,
      command.chargeId,
      command.expectedChargeVersion,
      command.kind === "record-writeoff" ? command.totalWrittenOffPesos : command.writeOffId,
      command.reference,
      command.reason,
      command.verified,
      receiptCustomerSignature(receiptCustomer!),
      chargeTrip ? chargeSourceSignature(chargeTrip) : null,
    ]),
} satisfies CommandRule<WriteOffCommand>;

/**
 * Both names refer to one object. It accepts either command, so a change to it affects write-offs
 * and reversals alike.
 */
export const recordWriteOff: CommandRule<RecordWriteOff> = writeOffs;
export const reverseWriteOff: CommandRule<ReverseWriteOff> = writeOffs;

export function validateWriteOff(state: BookState, event: MoneyEvent<WriteOffCommand>): void {
  const { actor, command, at, receiptCustomer } = event;
  const companyId = companyOf(state);
  authorizeExpense(actor, companyId, true);
  // Stricter than the authorization above: an office user is refused here.
  requireCost(actor.role === "owner", "Only the Owner can approve write-offs or reversals");
  expenseId(command.requestId);
  expenseId(command.customerId);
  expenseId(command.chargeId);
  validateReceiptCustomer(receiptCustomer, companyId);
  requireCost(command.customerId === receiptCustomer.id, "Write-off customer mismatch");
  requireCost(
    isWhole(command.expectedRevision, 0) && isWhole(command.expectedChargeVersion, 1),
    "Invalid write-off version",
  );
  requireCost(isCanonicalTime(at), "Invalid write-off time");
  validateAdjustmentEntries(command);
  // The sentences are passed in so that a refusal speaks of the write-off. The event goes along
  // whole, because its delivery must fit the charge: none for an opening debt, an unchanged one
  // for a delivered charge.
  requireOwedCharge(state, event, {
    openingDebt: "Original same-customer opening debt required",
    charge: "Original same-company customer charge required",
    source: "Original write-off charge source changed",
  });
  // The parsed total is dropped, as only the refusal matters here. Whether it exceeds the debt or
  // fails to grow is not decided in this function.
  if (command.kind === "record-writeoff") {
    writtenOffTotal(command);
  } else {
    requireLinkedWriteOff(state, command);
  }
}

/** Checks what the owner entered for a write-off and for its reversal alike. */
export function validateAdjustmentEntries({
  reference,
  reason,
  verified,
}: Pick<WriteOffCommand, "reference" | "reason" | "verified">): void {
  requireCost(
    isReference(reference),
    "Use an adjustment reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(reason, "Adjustment reason");
  requireCost(verified === true, "Verify the original charge and adjustment decision", "verified");
}

/**
 * The total covers all active write-offs of the charge: going from ₱200 to 500 gives up ₱300 more.
 */
export function writtenOffTotal({
  totalWrittenOffPesos,
}: Pick<RecordWriteOff, "totalWrittenOffPesos">): Centavos {
  const total = parsePesos(totalWrittenOffPesos);
  requireCost(total > 0, "Active written-off total must be positive", "amount");
  return total;
}

function requireLinkedWriteOff(
  state: BookState,
  { writeOffId, customerId, chargeId }: ReverseWriteOff,
): void {
  expenseId(writeOffId);
  // A write-off is found by the ID of the request that made it. An unknown ID gives undefined and
  // ends in the same refusal as a payment's ID or a write-off of another charge.
  const original = state.event(writeOffId)?.event;
  requireCost(
    original &&
      isEventOf(original, "record-writeoff") &&
      original.command.customerId === customerId &&
      original.command.chargeId === chargeId,
    "Original linked write-off required",
  );
}
