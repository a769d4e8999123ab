/*
 * Applies a part of a customer's receipt to one of their charges. The command names the total that
 * this receipt should have paid towards the charge, and `newlyApplied` turns it into the amount to
 * add, limited by what the fund holds and the charge still needs. The checks come before the first
 * write. After them `applyReceipt` stores the application, links it to its charge and moves the
 * balances, which later corrections rely on to give money back.
 */
import { companyOf, type BookState } from "../../book/book-state";
import { chargeSourceSignature, validateChargeSource } from "../../charges/charged-delivery";
import { expenseText } from "../../checks";
import { requireCost } from "../../cost-error";
import type { AllocateReceipt } from "../../model/commands";
import type { MoneyEvent } from "../../model/events";
import type { ChargeState } from "../../model/records";
import { parsePesos, subtractCentavos, type Centavos } from "../../money";
import { openingSourceOn } from "../../receipts/opening-parts";
import {
  availableIn,
  chargeUseOf,
  dueOn,
  fundUseOf,
  moveApplied,
  requirePosted,
  type SettlementPart,
} from "./balances";

/** Pays a customer's charge with their money: no more than the money that is left, and no more than is still owed. */
export const applyReceipt: SettlementPart<AllocateReceipt> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, at, receiptCustomer } = event;
  const { requestId, receiptId, chargeId, customerId, note } = command;
  const fund = state.entity("fund", receiptId);
  const charge = state.entity("charge-state", chargeId);
  requireCost(
    fund?.customerId === customerId && charge?.customerId === customerId,
    "Allocation settlement source mismatch",
  );
  requireCost(
    receiptCustomer?.id === customerId &&
      receiptCustomer.companyId === companyOf(state) &&
      receiptCustomer.active === true,
    "Active settlement customer required",
  );
  // Needs the charge found above, and compares the delivery in the event with the one the charge
  // was made from.
  requireSameCharge(state, event, charge);
  requireCost(command.reviewed === true, "Confirm allocation");
  expenseText(note, "Application note");
  // A correction raises the charge's version, so an application decided on the earlier total is
  // refused here.
  requireCost(command.expectedChargeVersion === charge.version, "Allocation charge version mismatch");

  const targetCentavos = parsePesos(command.totalAppliedPesos);
  const applied = state.entity("pair", `${receiptId}/${chargeId}`) ?? 0;
  // If 10,000 of this receipt is already on the charge and the command says ₱350, the target is
  // 35,000 and 25,000 is added.
  const amountCentavos = newlyApplied(targetCentavos, {
    applied,
    available: availableIn(fund, fundUseOf(state, receiptId)),
    due: dueOn(charge, chargeUseOf(state, chargeId)),
  });

  // This record keeps the amount as first applied. What is left of it after corrections is tracked
  // apart, under "application-active".
  state.put("application", requestId, {
    requestId,
    receiptId,
    chargeId,
    customerId,
    amountCentavos,
    targetCentavos,
    origin: fund.method === "noncash" ? "noncash" : "cash",
    method: fund.method,
    by: actor.userId,
    at,
    note,
  });
  state.put("application-active", requestId, amountCentavos);
  // `releaseApplied` walks these links backwards, so the order in which they are added decides
  // which payment is given back first.
  state.link("application", chargeId, requestId);
  moveApplied(state, receiptId, chargeId, amountCentavos);
};

/** How much this application adds, when the total from this receipt to this charge is to become `total`. */
export function newlyApplied(
  total: Centavos,
  { applied, available, due }: Readonly<Record<"applied" | "available" | "due", Centavos>>,
): Centavos {
  // Naming a total instead of an addition means that repeating the same total gives 0, which is
  // refused rather than applied twice.
  const amount = subtractCentavos(total, applied);
  requireCost(
    amount > 0,
    "Total applied must increase. Read existing applications before continuing.",
    "amount",
  );
  requireCost(amount <= available, "Application exceeds receipt availability.", "amount");
  requireCost(amount <= due, "Application exceeds charge due.", "amount");
  return amount;
}

function requireSameCharge(
  state: BookState,
  { command, chargeTrip }: MoneyEvent<AllocateReceipt>,
  charge: ChargeState,
): void {
  // An opening debt has no delivery and an empty signature, so it is checked against the book's
  // opening entry, and the event must carry no trip.
  if (charge.opening) {
    const opening = openingSourceOn(state, command.chargeId);
    requireCost(!chargeTrip && opening?.part === "debt", "Opening debt source changed");
    return;
  }
  validateChargeSource(chargeTrip, companyOf(state));
  requireCost(chargeSourceSignature(chargeTrip) === charge.sourceSignature, "Invalid allocation source");
}
