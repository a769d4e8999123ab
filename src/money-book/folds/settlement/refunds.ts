import { notBefore } from "../../book/book-state";
import { requireCost } from "../../cost-error";
import type { RecordRefund } from "../../model/commands";
import { parsePesos, subtractCentavos, sumCentavos } from "../../money";
import { receiptReferenceKey } from "../../receipts/references";
import { availableIn, fundUseOf, requirePosted, type SettlementPart } from "./balances";

/** Money paid back to a customer: only what no charge has used. */
export const refundMoney: SettlementPart<RecordRefund> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, at } = event;
  const { requestId: id, customerId, receiptId, paidDate, method, reason } = command;
  const totalCentavos = parsePesos(command.totalRefundedPesos);
  const fund = state.entity("fund", receiptId);
  requireCost(fund?.customerId === customerId, "Refund source must precede refund");
  requireCost(notBefore(entry.maxAtBefore, at), "Refund posting order changed");

  const use = fundUseOf(state, receiptId);
  const amountCentavos = subtractCentavos(totalCentavos, use.refunded);
  const reference = receiptReferenceKey(command.reference);
  requireCost(amountCentavos > 0, "Total refunded must increase. Read original refunds before continuing.");
  requireCost(amountCentavos <= availableIn(fund, use), "Refund exceeds unapplied and unrefunded money");
  requireCost(!state.key("refund-ref", reference), "Refund payment reference already recorded");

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
  state.put("refund-total", "company", sumCentavos([paidBack, amountCentavos]));
};
