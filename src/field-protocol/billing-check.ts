/*
 * Refuses a billing command on the strength of a context that was read earlier. The command's kind
 * picks one entry of CHECKS, and that entry runs the money book's validators on the command's own
 * values, then compares them with the settlement, charge or receipt in the context. A part of the
 * context that is null switches off the rules that need it, so a normal return means only that no
 * rule with known facts was broken. Nothing is returned; the first refusal ends the check.
 */
import { calculateTripCharges, correctionAsReview } from "../money-book/charges/charge-calculation";
import { requireChangedSheet } from "../money-book/charges/effective-charge";
import { expenseText } from "../money-book/checks";
import { CHARGE_RECORDED } from "../money-book/commands/charges";
import {
  requireAfterCutover,
  requireNoHistory,
  requireSameCutover,
  validateOpeningEntries,
} from "../money-book/commands/openings";
import { validateApplicationEntries } from "../money-book/commands/receipt-applications";
import { validateRefundEntries } from "../money-book/commands/refunds";
import { validateAdjustmentEntries, writtenOffTotal } from "../money-book/commands/write-offs";
import { requireCost } from "../money-book/cost-error";
import { newlyApplied } from "../money-book/folds/settlement/applications";
import { newlyRefunded, REFUND_RECORDED } from "../money-book/folds/settlement/refunds";
import { ADJUSTMENT_RECORDED, newlyWrittenOff } from "../money-book/folds/settlement/write-offs";
import type { FinancialCommand, FinancialKind } from "../money-book/messages/financial-request";
import type { CommandTypes, RateSheet } from "../money-book/model/commands";
import { sumCentavos } from "../money-book/money";
import { RECEIPT_RECORDED, validateReceiptEntries } from "../money-book/receipts/customer-receipt";
import { receiptReferenceKey } from "../money-book/receipts/references";
import type { CustomerSettlement } from "../money-book/views/customer-settlement";
import type { BillingContext } from "./billing-context";

/**
 * `today` comes from the caller, as none of the entries below reads a clock itself.
 */
type Check<Command> = (command: Command, context: BillingContext, today: string) => void;

/** For each kind, refuses what the book would refuse, as far as the context tells. */
const CHECKS: { readonly [Kind in FinancialKind]: Check<CommandTypes[Kind]> } = {
  "record-charges"(command, { source, settlement }) {
    // The calculated amounts are dropped, as the call is made for its refusals alone.
    if (source) calculateTripCharges({ ...command, rates: enteredRates(command) }, source);
    // Without a settlement the optional chain gives undefined, which negates to true, so the rule
    // passes when the charges are unknown.
    requireCost(!settlement?.charges.some(({ tripId }) => tripId === command.tripId), CHARGE_RECORDED);
  },
  "correct-charges"(command, { source, charge }) {
    // Comes before the return for a missing source, so that a bad reason is refused even then.
    expenseText(command.reason, "Correction reason");
    if (!source) return;
    // Once it is reshaped as a review, a correction goes through the same calculation as a first
    // charge.
    const review = correctionAsReview({ ...command, rates: enteredRates(command) }, source);
    const amounts = calculateTripCharges(review, source);
    if (charge?.current) requireChangedSheet(charge.current, { amounts, command: review });
  },
  "record-customer-receipt"(command, context, today) {
    validateReceiptEntries(command, today);
    requireNew(command.reference, Object.values(context.references), RECEIPT_RECORDED);
    requireAfterOpening(command.receivedDate, context);
  },
  "allocate-receipt"(command, { settlement }) {
    // Runs before the lookups, so that a malformed total is refused even when the receipt or the
    // charge is not found.
    const total = validateApplicationEntries(command);
    const { receiptId, chargeId } = command;
    const receipt = settlement?.receipts.find(({ id }) => id === receiptId);
    const charge = settlement?.charges.find(({ id }) => id === chargeId);
    if (!settlement || !receipt || !charge) return;
    // A receipt can be spread over several charges, and a charge paid from several receipts. Only
    // what this receipt gave to this charge counts as applied before.
    const ofPair = settlement.applications.filter(
      (applied) => applied.receiptId === receiptId && applied.chargeId === chargeId,
    );
    // The command names a total for the pair, not an addition to it, so the earlier sum must go
    // along. Active amounts of 100 and 200 give 300 here.
    const applied = sumCentavos(ofPair.map(({ activeCentavos }) => activeCentavos));
    newlyApplied(total, { applied, available: receipt.unapplied, due: charge.due });
  },
  "record-refund"(command, context, today) {
    const { receipt, settlement } = context;
    if (!receipt) return;
    // The context doesn't tell on which day the money came.
    const total = validateRefundEntries(command, { amount: receipt.amount, date: "" }, today);
    newlyRefunded(total, { refunded: receipt.refunded, available: receipt.unapplied });
    // Compared with other refunds alone, so this rule lets a refund carry the same reference as a
    // receipt.
    requireNew(command.reference, referencesOf(settlement?.refunds), REFUND_RECORDED);
    requireAfterOpening(command.paidDate, context);
  },
  "record-opening"(command, { cutoverDate, settlement }, today) {
    validateOpeningEntries(command, today);
    requireSameCutover(cutoverDate, command);
    if (settlement) {
      const { receipts, charges } = settlement;
      // Opening balances are themselves receipts or charges, so for an opened customer both
      // arguments are true.
      requireNoHistory(isOpened(settlement), receipts.length > 0 || charges.length > 0);
    }
  },
  "record-writeoff"(command, { settlement }) {
    validateAdjustmentEntries(command);
    const total = writtenOffTotal(command);
    // Checked before the charge is looked up, so a reused reference is refused even if the charge
    // is unknown.
    requireNewAdjustment(command.reference, settlement);
    const charge = settlement?.charges.find(({ id }) => id === command.chargeId);
    if (charge) newlyWrittenOff(total, charge);
  },
  "reverse-writeoff"(command, { settlement }) {
    validateAdjustmentEntries(command);
    requireNewAdjustment(command.reference, settlement);
  },
};

/**
 * Refuses entries by the book's own rules and in its sentences, before the company's server is asked. Rules about
 * other customers' records are left to the server.
 */
export function checkBilling(command: FinancialCommand, context: BillingContext, today: string): void {
  // The cast is needed because TypeScript does not link the key to the type of the command. The
  // mapped type of CHECKS ensures that the entry fits.
  (CHECKS[command.kind] as Check<FinancialCommand>)(command, context, today);
}

/** Leaves out empty rates, so that they count as missing. */
function enteredRates({ rates }: RateSheet): RateSheet["rates"] {
  // Blanks alone count as empty too: of "100", " " and "", only "100" stays.
  return rates.filter(({ ratePesos }) => ratePesos.trim() !== "");
}

/**
 * Compares the keys of the references and not their raw texts, so two spellings with one key count
 * as the same.
 */
function requireNew(reference: string, recorded: readonly string[], refusal: string): void {
  const key = receiptReferenceKey(reference);
  requireCost(!recorded.some((other) => receiptReferenceKey(other) === key), refusal, "reference");
}

/**
 * Write-offs and reversals share one pool of references, so neither can reuse one of the other.
 * Without a settlement the pool is empty.
 */
function requireNewAdjustment(reference: string, settlement: CustomerSettlement | null): void {
  const { writeOffs, writeOffReversals } = settlement ?? {};
  requireNew(
    reference,
    referencesOf([...(writeOffs ?? []), ...(writeOffReversals ?? [])]),
    ADJUSTMENT_RECORDED,
  );
}

const referencesOf = (records: readonly { reference: string }[] = []) =>
  records.map(({ reference }) => reference);

/** The cutover binds those customers alone who have an opening balance. */
function requireAfterOpening(date: string, { cutoverDate, settlement }: BillingContext): void {
  // A cutover date alone is not enough: without a settlement it can't be told whether the customer
  // was opened.
  if (cutoverDate !== null && settlement && isOpened(settlement)) requireAfterCutover(date, cutoverDate);
}

/**
 * Tests for undefined and not for truth, so an opening with a falsy value would count as well.
 */
function isOpened({ receipts, charges }: Pick<CustomerSettlement, "receipts" | "charges">): boolean {
  return [...receipts, ...charges].some(({ opening }) => opening !== undefined);
}
