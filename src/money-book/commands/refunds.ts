/*
 * Judges money that was given back to a customer. `validateRefund` checks who asks and for whom,
 * has `moneyReceived` trace the id to the original money, and passes that amount and date on to
 * `validateRefundEntries` as limits for what was typed. The rule's `apply` adds the comparison
 * with the head of the book. What is still free after payments and earlier refunds is not worked
 * out here.
 */
import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { authorizeExpense, expenseDate, expenseText, isPaymentMethod } from "../checks";
import { CostError, requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { RecordRefund } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { parsePesos, type Centavos } from "../money";
import { validateCustomerReceipt } from "../receipts/customer-receipt";
import { openingSourceOn } from "../receipts/opening-parts";
import { saysWhatWasPosted } from "../receipts/posted-evidence";
import { receiptSourceEvent } from "../receipts/posted-receipt";
import { isReference } from "../receipts/references";
import { receiptCustomerSignature, validateReceiptCustomer } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Money that went back to the customer outside the system. The settlement fold takes it from its receipt. */
export const recordRefund: CommandRule<RecordRefund> = {
  capacity: "refunds",
  needs: ["S"],

  check(state, event) {
    validateRefund(state, event);
  },

  apply(state, { command, at }) {
    const { revision, maxAt } = state.head();
    // The total was typed with certain balances in view, so one event since then is enough to
    // refuse it.
    requireCost(
      command.expectedRevision === revision,
      "Customer balances changed. Read original records before recording refund.",
    );
    requireCost(notBefore(maxAt, at), "Refund cannot precede existing evidence");
  },

  signature: ({ actor, command, at, receiptCustomer }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.customerId,
      command.receiptId,
      command.expectedRevision,
      command.totalRefundedPesos,
      command.paidDate,
      command.method,
      command.reference,
      command.reason,
      command.verified,
      receiptCustomerSignature(receiptCustomer!),
    ]),

  // The refund counts on the day it was paid, not on the day it was entered.
  transactionDate: (_state, { command }) => command.paidDate,
};

/** Checks a refund against the money it gives back, and returns the new total refunded from that money. */
export function validateRefund(state: BookState, event: MoneyEvent<RecordRefund>): Centavos {
  const { actor, command, at, receiptCustomer } = event;
  const companyId = companyOf(state);
  // Office users get past this line, so the role needs its own check below.
  authorizeExpense(actor, companyId, true);
  requireCost(actor.role === "owner", "Only the owner can record customer refunds");
  // Must come before the customer's id is read, because an event can lack the customer.
  validateReceiptCustomer(receiptCustomer, companyId);
  expenseId(command.requestId);
  expenseId(command.customerId);
  expenseId(command.receiptId);
  requireCost(command.customerId === receiptCustomer.id, "Refund customer mismatch");
  requireCost(isWhole(command.expectedRevision, 0), "Invalid refund revision");
  // The time has to be well formed before it is turned into today's date in Manila.
  requireCost(isCanonicalTime(at), "Invalid refund time");
  // The arguments are worked out first, so a wrong source of money is reported before any mistake
  // in the entries.
  return validateRefundEntries(command, moneyReceived(state, command), manilaDate(at));
}

/**
 * The limits for a refund: its total may not exceed `amount`, and it may not be dated before
 * `date`.
 */
interface ReceivedFund {
  amount: Centavos;
  date: string;
}

/** Checks what the owner entered, and returns the new total. */
export function validateRefundEntries(
  command: Omit<RecordRefund, "kind">,
  received: ReceivedFund,
  today: string,
): Centavos {
  // A running total, not this payment: after ₱300, a further ₱1,100 is entered as "1400".
  const totalRefunded = parsePesos(command.totalRefundedPesos);
  // Compared with the whole amount that came in. With ₱600 of ₱2,000 applied, "1400.01" still
  // passes here and is refused later, against the unapplied money.
  requireCost(
    totalRefunded > 0 && totalRefunded <= received.amount,
    "Refund total must be positive and within original money received",
    "amount",
  );
  // The date must be valid first, as the comparison below is one of text, which sorts days written
  // year first. Both end days are allowed.
  expenseDate(command.paidDate);
  if (command.paidDate < received.date || command.paidDate > today) {
    // The first text stays the same for every refund, the second names the actual days, and the
    // last names the entry at fault.
    throw new CostError(
      "Refund date must be between receipt date and today",
      `Refund date must be between receipt date (${received.date}) and today (${today}).`,
      "date",
    );
  }
  requireCost(isPaymentMethod(command.method), "Choose cash or bank transfer", "method");
  requireCost(
    isReference(command.reference),
    "Use a refund reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseText(command.reason, "Refund verification reason");
  requireCost(command.verified === true, "Verify the actual external refund", "verified");
  return totalRefunded;
}

/** How much money came in, and when: by a receipt, or by an opening deposit. */
function moneyReceived(state: BookState, { receiptId, customerId }: RecordRefund): ReceivedFund {
  // Openings are looked up first, so that a credit or debt is refused for what it is and not as a
  // missing receipt.
  const opening = openingSourceOn(state, receiptId);
  if (opening) {
    requireCost(
      opening.part === "deposit" && opening.customerId === customerId,
      "Only historical cash deposits can be refunded; noncash credit is not money",
    );
    // An opening deposit has no receipt date of its own, so the cutover stands in as the earliest
    // day.
    return { amount: opening.amount, date: opening.event.command.cutoverDate };
  }
  // The id may be that of a recorded receipt or of a review that approved a driver's collection.
  // `receiptSourceEvent` gives the receipt event behind either.
  const posted = state.event(receiptId)?.event;
  const receiptEvent = posted && receiptSourceEvent(state, posted);
  const receipt = state.entity("receipt", receiptId);
  // Both are needed: the id of a charge, for example, has an event but no receipt.
  requireCost(receiptEvent && receipt, "Original verified receipt required");
  // The amount comes from validating the source event again, and the kept receipt must then agree
  // with that event before its date is used.
  const amount = validateCustomerReceipt(receiptEvent, companyOf(state));
  requireCost(
    saysWhatWasPosted(receipt, receiptEvent, posted) && receipt.customer.id === customerId,
    "Refund receipt origin or source changed",
  );
  return { amount, date: receipt.command.receivedDate };
}
