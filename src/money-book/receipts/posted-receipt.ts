import type { BookState } from "../book/book-state";
import { requireCost } from "../cost-error";
import type { RecordCustomerReceipt } from "../model/commands";
import { isEventOf, type MoneyEvent } from "../model/events";
import { collectionSource } from "./collection-claim";

/** The receipt that an event brings into the book: its own, or that of an approved collection. Null for all others. */
export function receiptSourceEvent(
  state: BookState,
  event: MoneyEvent,
): MoneyEvent<RecordCustomerReceipt> | null {
  if (isEventOf(event, "record-customer-receipt")) return event;
  if (!isEventOf(event, "review-collection") || event.command.decision !== "approved") return null;

  const { actor, command: review, at, receiptCustomer } = event;
  const { command: claim } = collectionSource(state, event);
  const claimIndex = state.event(review.collectionId)?.index ?? -1;
  // While the approval is still being posted, it isn't in the journal yet.
  const reviewIndex = state.event(review.requestId)?.index ?? Infinity;
  requireCost(claimIndex >= 0 && claimIndex < reviewIndex, "Collection source must precede approval");
  const reviewed = state.key("collection-review", review.collectionId);
  requireCost(!reviewed || reviewed.index >= reviewIndex, "Collection source already reviewed");

  return {
    actor,
    at,
    receiptCustomer: receiptCustomer!,
    command: {
      kind: "record-customer-receipt",
      requestId: review.requestId,
      expectedRevision: review.expectedRevision,
      customerId: claim.customerId,
      amountPesos: claim.amountPesos,
      receivedDate: claim.receivedDate,
      method: claim.method,
      reference: claim.reference,
      note: review.note,
      verified: true,
    },
  };
}
