/*
 * Compares a stored receipt with the event it should have come from, field by field, and gives
 * false at the first difference.
 */
import { financialJson } from "../canonical-json";
import type { RecordCustomerReceipt } from "../model/commands";
import { isEventOf, type MoneyEvent } from "../model/events";
import type { CustomerReceipt } from "../model/records";
import { parsePesos } from "../money";
import { receiptCustomerSignature } from "../subjects";

/** Whether a stored receipt agrees with the event that made it: `posted`, a receipt or the approval of a collection. */
export function saysWhatWasPosted(
  receipt: CustomerReceipt,
  { actor, command, at, receiptCustomer }: MoneyEvent<RecordCustomerReceipt>,
  posted: MoneyEvent,
): boolean {
  // The amount is worked out again from the typed pesos. A receipt that didn't come from a review
  // must have no `sourceCollectionId`. Commands that are the same object skip the comparison as
  // JSON.
  return (
    receipt.companyId === receiptCustomer!.companyId &&
    receipt.origin === "cash" &&
    receipt.amountCentavos === parsePesos(command.amountPesos) &&
    receipt.sourceCollectionId ===
      (isEventOf(posted, "review-collection") ? posted.command.collectionId : undefined) &&
    receipt.by === actor.userId &&
    receipt.at === at &&
    (receipt.command === command || financialJson(receipt.command) === financialJson(command)) &&
    receiptCustomerSignature(receipt.customer) === receiptCustomerSignature(receiptCustomer!)
  );
}
