/*
 * Judges a command that puts a customer's money towards a charge. `check` looks at the ids, the
 * customer, the source of the money, the charge and the typed entries, while `apply` compares the
 * command with the head of the book. Neither moves a balance or hands back the total. `signature`
 * lists the values that tell this command from another one under the same request id.
 */
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { chargeSourceSignature } from "../charges/charged-delivery";
import { requireOwedCharge } from "../charges/owed-charge";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { AllocateReceipt } from "../model/commands";
import { parsePesos, type Centavos } from "../money";
import { openingSourceOn } from "../receipts/opening-parts";
import { receiptCustomerSignature, validateReceiptCustomer } from "../subjects";
import { signatureOf, type CommandRule } from "./command-rule";

/** Says which money of a customer pays which of their charges. The balances move in the settlement fold. */
export const allocateReceipt: CommandRule<AllocateReceipt> = {
  capacity: "applications",
  needs: ["S"],

  check(state, event) {
    const { command, receiptCustomer } = event;
    expenseId(command.receiptId);
    expenseId(command.chargeId);
    expenseId(command.customerId);
    // The customer has to pass before the next line reads its id, because an event can arrive
    // without one.
    validateReceiptCustomer(receiptCustomer, companyOf(state));
    requireCost(command.customerId === receiptCustomer.id, "Application customer mismatch");
    requireOwnFund(state, command);
    requireOwedCharge(state, event, {
      openingDebt: "Same customer opening debt required",
      charge: "Same company and customer charge required",
      source: "Original charge source changed",
    });
    // A range check: revision 0 is allowed, a charge version starts at 1. Whether the revision is
    // current is settled in `apply`.
    requireCost(
      isWhole(command.expectedRevision, 0) && isWhole(command.expectedChargeVersion, 1),
      "Invalid application version",
    );
    validateApplicationEntries(command);
  },

  apply(state, { command, at }) {
    const { revision, maxAt } = state.head();
    // The match is exact, so one other event since the balances were read is enough to refuse the
    // payment.
    requireCost(
      command.expectedRevision === revision,
      "Balances changed. Read local records before applying payment.",
    );
    requireCost(notBefore(maxAt, at), "Application cannot precede existing evidence");
  },

  // The order of the values is part of the signature. Null holds the last place when the event
  // carries no trip.
  signature: ({ actor, command, at, receiptCustomer, chargeTrip }) =>
    signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.receiptId,
      command.chargeId,
      command.customerId,
      command.expectedRevision,
      command.expectedChargeVersion,
      command.totalAppliedPesos,
      command.note,
      command.reviewed,
      receiptCustomerSignature(receiptCustomer!),
      chargeTrip ? chargeSourceSignature(chargeTrip) : null,
    ]),
};

/** Checks what the office entered, and returns the new total. */
export function validateApplicationEntries({
  totalAppliedPesos,
  note,
  reviewed,
}: Pick<AllocateReceipt, "totalAppliedPesos" | "note" | "reviewed">): Centavos {
  // Pesos become whole centavos, so "600" gives 60,000. Zero parses too, hence the separate check
  // below.
  const total = parsePesos(totalAppliedPesos);
  requireCost(total > 0, "Total applied must be positive.", "amount");
  expenseText(note, "Application note");
  requireCost(reviewed === true, "Confirm the receipt, charge and amount.", "verified");
  return total;
}

/** Checks that the money belongs to this customer: a receipt, or an opening deposit or credit. */
function requireOwnFund(state: BookState, { receiptId, customerId }: AllocateReceipt): void {
  // The id can name a receipt or a part of an opening. A receipt is judged by its own company and
  // customer; otherwise an opening part must exist and must not be a debt, which is money owed and
  // cannot pay anything. An id that names neither is refused with the same message.
  const receipt = state.entity("receipt", receiptId);
  const opening = openingSourceOn(state, receiptId);
  requireCost(
    receipt
      ? receipt.companyId === companyOf(state) && receipt.customer.id === customerId
      : opening && opening.part !== "debt" && opening.customerId === customerId,
    "Same company and customer receipt required",
  );
}
