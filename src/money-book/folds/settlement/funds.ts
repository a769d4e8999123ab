/*
 * Creates the funds that customers' charges are paid from, out of receipts and out of the balances
 * a customer starts with. A receipt becomes one fund under its request id, which applications and
 * refunds later name as the receipt id. An opening entry can give several parts, of which a debt
 * becomes a charge and the others become funds.
 */
import { companyOf } from "../../book/book-state";
import { isPaymentMethod } from "../../checks";
import { requireCost } from "../../cost-error";
import type { RecordCustomerReceipt, RecordOpening } from "../../model/commands";
import { parsePesos } from "../../money";
import { openingParts } from "../../receipts/opening-parts";
import { addCharge, addFund, requirePosted, type SettlementPart } from "./balances";

/** Money that a customer paid, to the office or to a driver whose report was approved. */
export const receiveMoney: SettlementPart<RecordCustomerReceipt> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, receiptCustomer } = event;
  const companyId = companyOf(state);
  requireCost(
    actor.companyId === companyId &&
      receiptCustomer?.companyId === companyId &&
      receiptCustomer.id === command.customerId,
    "Receipt settlement scope mismatch",
  );
  const { customerId, method } = command;
  const amount = parsePesos(command.amountPesos);
  // An amount of zero is refused, so a receipt's fund starts with something to apply or refund.
  requireCost(amount > 0 && isPaymentMethod(method), "Invalid settlement funds");
  addFund(state, command.requestId, { customerId, amount, method });
};

/** What a customer owed, and had with the company, when the book began. */
export const openBalances: SettlementPart<RecordOpening> = (state, { command }) => {
  // Openings for other targets change no customer balance and are passed over.
  if (command.target !== "customer") return;
  const { customerId, reference, cutoverDate } = command;
  for (const { id, part, amount } of openingParts(command)) {
    if (part === "debt") {
      // A debt has no delivery behind it, so trip and signature stay empty. The `opening` mark
      // makes `applyReceipt` check it against the opening entry instead.
      addCharge(state, id, {
        customerId,
        tripId: "",
        total: amount,
        version: 1,
        sourceSignature: "",
        opening: true,
      });
    } else {
      // The method matters later: `applyReceipt` gives "noncash" funds a noncash origin, while a
      // deposit's "historical" counts as cash.
      addFund(state, id, {
        customerId,
        amount,
        method: part === "deposit" ? "historical" : "noncash",
        opening: part,
        reference: `${reference} · Opening ${part}`,
        receivedDate: cutoverDate,
      });
    }
  }
};
