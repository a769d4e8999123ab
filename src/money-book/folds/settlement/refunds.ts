/*
 * Pays unused money of a receipt back to the customer. As with applications, the command names the
 * new total refunded from the receipt, and `newlyRefunded` derives what this refund adds. Once the
 * checks have passed, `refundMoney` raises the fund's refunded sum, reserves the payment
 * reference, stores the refund and adds it to the company's running total.
 */
import { notBefore } from "../../book/book-state";
import { requireCost } from "../../cost-error";
import type { RecordRefund } from "../../model/commands";
import { parsePesos, subtractCentavos, sumCentavos, type Centavos } from "../../money";
import { receiptReferenceKey, requireNewReference } from "../../receipts/references";
import { availableIn, fundUseOf, requirePosted, type SettlementPart } from "./balances";

export const REFUND_RECORDED = "Refund payment reference already recorded";

/** Money paid back to a customer: only what no charge has used. */
export const refundMoney: SettlementPart<RecordRefund> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, at } = event;
  const { requestId: id, customerId, receiptId, paidDate, method, reason } = command;
  const totalCentavos = parsePesos(command.totalRefundedPesos);
  const fund = state.entity("fund", receiptId);
  requireCost(fund?.customerId === customerId, "Refund source must precede refund");
  // The refund's time is held against the latest time among the entries before it, so it cannot be
  // dated ahead of what it builds on.
  requireCost(notBefore(entry.maxAtBefore, at), "Refund posting order changed");

  const use = fundUseOf(state, receiptId);
  const available = availableIn(fund, use);
  // With 10,000 refunded before and a new total of 30,000, this refund pays 20,000, which the fund
  // must still have available.
  const amountCentavos = newlyRefunded(totalCentavos, { refunded: use.refunded, available });
  const reference = receiptReferenceKey(command.reference);
  // References are compared by their derived key, and a key that an earlier refund has taken is
  // refused.
  requireNewReference(state.key("refund-ref", reference), command.reference, REFUND_RECORDED);

  // Setting the total equals adding the new amount, since that amount is the total minus the
  // earlier sum. The remaining money stored below is worked out from this updated use.
  const refunded = { ...use, refunded: totalCentavos };
  state.put("fund-use", receiptId, refunded);
  state.setKey("refund-ref", reference, { id, index: entry.index });
  state.put("refund", id, {
    id,
    customerId,
    receiptId,
    amountCentavos,
    totalCentavos,
    remainingCentavos: availableIn(fund, refunded),
    paidDate,
    method,
    origin: "cash",
    reference: command.reference,
    reason,
    by: actor.userId,
    at,
  });
  const paidBack = state.entity("refund-total", "company") ?? 0;
  // Adds the new amount and not the receipt's total, which would count its earlier refunds again.
  state.put("refund-total", "company", sumCentavos([paidBack, amountCentavos]));
};

/** How much this refund adds, when the total refunded from this receipt is to become `total`. */
export function newlyRefunded(
  total: Centavos,
  { refunded, available }: Readonly<Record<"refunded" | "available", Centavos>>,
): Centavos {
  // Repeating a total that is already refunded gives 0 and is refused, so the same request cannot
  // pay twice.
  const amount = subtractCentavos(total, refunded);
  requireCost(amount > 0, "Total refunded must increase. Read original refunds before continuing.", "amount");
  requireCost(amount <= available, "Refund exceeds unapplied and unrefunded money", "amount");
  return amount;
}
