import { companyOf, type BookState } from "../book/book-state";
import { requireCost } from "../cost-error";
import type { AllocateReceipt, RecordWriteOff, ReverseWriteOff } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import { openingSourceOn } from "../receipts/opening-parts";
import { chargeSourceSignature, validateChargeSource } from "./charged-delivery";

/**
 * Checks that a payment or a write-off names something that this customer owes: a trip charge, whose delivery
 * must be as it was charged, or an opening debt, which has no delivery. `refusals` has the sentences of the
 * command's family.
 */
export function requireOwedCharge(
  state: BookState,
  { command, chargeTrip }: MoneyEvent<AllocateReceipt | RecordWriteOff | ReverseWriteOff>,
  refusals: Readonly<Record<"openingDebt" | "charge" | "source", string>>,
): void {
  const opening = openingSourceOn(state, command.chargeId);
  if (opening) {
    requireCost(
      opening.part === "debt" && opening.customerId === command.customerId && !chargeTrip,
      refusals.openingDebt,
    );
    return;
  }
  const companyId = companyOf(state);
  const charge = state.entity("charge", command.chargeId);
  requireCost(
    charge?.companyId === companyId && charge.source.customer.id === command.customerId,
    refusals.charge,
  );
  validateChargeSource(chargeTrip, companyId);
  requireCost(chargeSourceSignature(charge.source) === chargeSourceSignature(chargeTrip), refusals.source);
}
