/*
 * Validates money received from a customer and posts it as a receipt. The checks are layered:
 * typed fields first, then the confirmation, then the customer and revision around them, so a
 * driver's claim can reuse them. Posting reads the head once, validates, checks the order of time
 * and the reference, and writes after the last check has passed. The new total is returned to the
 * caller, not stored here.
 */
import { manilaDate } from "../../basics/dates";
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type WritableBookState } from "../book/book-state";
import { expenseDate, expenseText, isPaymentMethod, requireDay } from "../checks";
import { requireCost } from "../cost-error";
import type { RecordCustomerReceipt } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { CustomerReceipt } from "../model/records";
import { parsePesos, sumCentavos, type Centavos } from "../money";
import { validateReceiptCustomer } from "../subjects";
import { isReference, receiptReferenceKey, requireNewReference } from "./references";

/** Checks money that a customer paid, as the office or a driver reports it, and returns its amount. */
export function validateCustomerReceipt(
  { command, at, receiptCustomer }: MoneyEvent<RecordCustomerReceipt>,
  companyId: string,
): Centavos {
  validateReceiptCustomer(receiptCustomer, companyId);
  requireCost(command.customerId === receiptCustomer.id, "Receipt customer mismatch");
  requireCost(isWhole(command.expectedRevision, 0), "Invalid receipt revision");
  // The day is taken in Manila, which is UTC+8, so an event at 17:00 UTC already counts as the
  // next day there.
  return validateReceiptEntries(command, manilaDate(at));
}

/** Checks what the office entered, and returns the amount. */
export function validateReceiptEntries(
  entered: ReceivedMoney & Pick<RecordCustomerReceipt, "verified">,
  today: string,
): Centavos {
  const amountCentavos = validateReceivedMoney(entered, today);
  // Checked last, so mistakes in the amount or details are reported before a missing confirmation.
  requireCost(entered.verified === true, "Confirm the received amount and payment details.", "verified");
  return amountCentavos;
}

export type ReceivedMoney = Pick<
  RecordCustomerReceipt,
  "amountPesos" | "method" | "reference" | "receivedDate" | "note"
>;

/** Checks what was received, as it is typed in, and returns its amount. */
export function validateReceivedMoney(money: ReceivedMoney, today: string): Centavos {
  const amountCentavos = parsePesos(money.amountPesos);
  requireCost(amountCentavos > 0, "Receipt amount must be greater than zero.", "amount");
  requireCost(isPaymentMethod(money.method), "Choose cash or bank transfer.", "method");
  requireCost(
    isReference(money.reference),
    "Use a receipt reference of 1–60 letters, numbers, spaces, /, _ or -.",
    "reference",
  );
  expenseDate(money.receivedDate);
  // Text comparison orders days correctly when both are in the same year-first form, so keep the
  // date check ahead of it. Today itself is accepted.
  requireDay(money.receivedDate <= today, "Received date cannot be in the future.", today);
  expenseText(money.note, "Verification note");
  return amountCentavos;
}

export const RECEIPT_RECORDED =
  "Receipt reference already recorded. Read its saved history; do not create a duplicate.";

/**
 * Adds a receipt to the book, for money that the office received, or that a driver collected and the office
 * approved.
 */
export function addCustomerReceipt(
  state: WritableBookState,
  event: MoneyEvent<RecordCustomerReceipt>,
  sourceCollectionId?: string,
): { receiptTotal: Centavos } {
  const { actor, command, at, receiptCustomer } = event;
  const head = state.head();
  const amountCentavos = validateCustomerReceipt(event, companyOf(state));
  // The command must have been made against the current revision; one based on an older reading is
  // refused.
  requireCost(
    command.expectedRevision === head.revision,
    "Local records changed. Read them before recording this receipt.",
  );
  requireCost(notBefore(head.maxAt, at), "Receipt cannot precede existing local evidence");

  // Case and repeated spaces don't make a reference new: " or  12a " and "OR 12A" share one key.
  const reference = receiptReferenceKey(command.reference);
  // An approved claim already holds its own reference, so that one match is let through. For a
  // receipt entered directly there is no source id, and a reference held by any collection is
  // refused.
  const collection = state.key("collection-ref", reference);
  requireNewReference(
    collection && collection.id !== sourceCollectionId,
    command.reference,
    "Reference belongs to a collection report. Review its original source",
  );
  requireNewReference(state.key("receipt-ref", reference), command.reference, RECEIPT_RECORDED);
  // The total includes this receipt: 120000 centavos before and 35000 now give 155000.
  const receiptTotal = sumCentavos([head.receiptTotal, amountCentavos]);

  // `receiptCustomer` can't be missing here, because the validation above has compared its id.
  // `sourceCollectionId` is left out altogether for a direct receipt.
  const receipt: CustomerReceipt = {
    id: command.requestId,
    companyId: head.companyId,
    customer: receiptCustomer!,
    ...(sourceCollectionId !== undefined && { sourceCollectionId }),
    amountCentavos,
    origin: "cash",
    command,
    by: actor.userId,
    at,
  };
  state.put("receipt", receipt.id, receipt);
  // The key makes a later receipt with this reference fail the check above.
  state.setKey("receipt-ref", reference, { id: receipt.id, index: head.size });
  return { receiptTotal };
}
