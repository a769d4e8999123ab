/*
 * Shows what a customer paid and how much of it was applied, refunded or is left. The receipts
 * come from receiptsByCustomer, which first proves the book's whole receipt list against its
 * events, so a fault in one customer's receipts stops the balance of every customer. The applied
 * and refunded amounts come from the settlement and are added up per receipt.
 */
import { groupedBy } from "../../basics/grouped";
import { rememberFrozen } from "../../basics/records";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import type { CustomerReceipt } from "../model/records";
import type { ActorFacts, CustomerFacts } from "../model/snapshots";
import { subtractCentavos, sumCentavos, type Centavos } from "../money";
import { validateCustomerReceipt } from "../receipts/customer-receipt";
import { saysWhatWasPosted } from "../receipts/posted-evidence";
import { receiptSourceEvent } from "../receipts/posted-receipt";
import { receiptReferenceKey } from "../receipts/references";
import { validateReceiptCustomer } from "../subjects";
import { receiptSettlement } from "./settlement";

/** The money that a customer paid, and what became of it. Opening deposits and credit are not in it. */
export interface CustomerReceiptBalance {
  receipts: readonly CustomerReceipt[];
  receivedCentavos: Centavos;
  appliedCentavos: Centavos;
  refundedCentavos: Centavos;
  unappliedCentavos: Centavos;
  /**
   * Has an entry for each of the customer's receipts, with zero where nothing was refunded.
   */
  refundedByReceipt: ReadonlyMap<string, Centavos>;
  appliedByReceipt: ReadonlyMap<string, Centavos>;
  origin: "cash";
}

export function customerReceiptBalance(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
): CustomerReceiptBalance {
  authorizeExpense(actor, book.companyId, true);
  validateReceiptCustomer(customer, book.companyId);
  // A customer without receipts isn't in the map and gets an empty list, which makes all totals
  // zero.
  const receipts = receiptsByCustomer(book).get(customer.id) ?? [];
  const { appliedFromReceipt, refundedFromReceipt } = receiptSettlement(book);
  const appliedByReceipt = new Map(receipts.map(({ id }) => [id, appliedFromReceipt(id)]));
  const refundedByReceipt = new Map(receipts.map(({ id }) => [id, refundedFromReceipt(id)]));
  // The three totals cover the same receipts, so they can be set off against each other below.
  const receivedCentavos = sumCentavos(receipts.map((receipt) => receipt.amountCentavos));
  const appliedCentavos = sumCentavos([...appliedByReceipt.values()]);
  const refundedCentavos = sumCentavos([...refundedByReceipt.values()]);
  return Object.freeze({
    receipts,
    receivedCentavos,
    appliedCentavos,
    refundedCentavos,
    unappliedCentavos: subtractCentavos(receivedCentavos, sumCentavos([appliedCentavos, refundedCentavos])),
    refundedByReceipt,
    appliedByReceipt,
    origin: "cash",
  });
}

/**
 * The receipts of the book by customer. Checks that each agrees with the event that made it, and that none is
 * missing.
 */
const receiptsByCustomer = rememberFrozen((book: MoneyBook) => {
  const state = memoryOf(book);
  const receipts = book.customerReceipts ?? [];
  const ids = new Set<string>();
  const references = new Set<string>();
  for (const receipt of receipts) {
    // Stays undefined when the book has no event under this id, and the next check then refuses
    // the list.
    const posted = state.event(receipt.id)?.event;
    const receiptEvent = posted && receiptSourceEvent(state, posted);
    requireCost(receiptEvent, "Receipt history unavailable");
    validateCustomerReceipt(receiptEvent, book.companyId);
    // References are compared by key, so two receipts whose references give the same key count as
    // duplicates.
    const reference = receiptReferenceKey(receipt.command.reference);
    requireCost(
      saysWhatWasPosted(receipt, receiptEvent, posted) && !ids.has(receipt.id) && !references.has(reference),
      "Receipt history mismatch",
    );
    ids.add(receipt.id);
    references.add(reference);
  }
  // The loop has matched each receipt to an event under its own distinct id. Equal counts
  // therefore mean that no receipt event lacks its receipt.
  const posted = book.events.filter((event) => receiptSourceEvent(state, event));
  requireCost(posted.length === receipts.length, "Receipt history incomplete");
  return groupedBy(receipts, (receipt) => receipt.customer.id);
});
