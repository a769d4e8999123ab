/*
 * Describes to the book how a customer receipt is judged, added, signed and dated. Checking and
 * adding are left to the shared receipt functions; the signed values and the choice of date are
 * settled here.
 */
import { companyOf } from "../book/book-state";
import type { RecordCustomerReceipt } from "../model/commands";
import { addCustomerReceipt, validateCustomerReceipt } from "../receipts/customer-receipt";
import { receiptCustomerSignature } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

export const recordCustomerReceipt: CommandRule<RecordCustomerReceipt> = {
  capacity: "receipts",

  check(state, event) {
    validateCustomerReceipt(event, companyOf(state));
  },

  apply: (state, event) => addCustomerReceipt(state, event),

  signature({ actor, command, at, receiptCustomer }) {
    return signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.customerId,
      command.expectedRevision,
      command.amountPesos,
      command.receivedDate,
      command.method,
      command.reference,
      command.note,
      command.verified,
      receiptCustomerSignature(receiptCustomer!),
    ]);
  },

  // The day the money came, which can be earlier than the day of `at`.
  transactionDate: (_state, { command }) => command.receivedDate,
};
