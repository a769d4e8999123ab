/*
 * Creates a charge from a delivery and later corrects its total. Both paths price the delivery
 * with `calculateTripCharges`, and the signature stored at creation ties later corrections to the
 * same delivery. A correction works out how much of the applied money no longer fits under the new
 * total, and `releaseApplied` returns it to the receipts it came from. The version rises by one
 * with each correction, which makes commands based on the earlier total fail.
 */
import { companyOf, type WritableBookState } from "../../book/book-state";
import { calculateTripCharges, correctionAsReview } from "../../charges/charge-calculation";
import { chargeSourceSignature, validateChargeSource } from "../../charges/charged-delivery";
import { requireCost } from "../../cost-error";
import type { CorrectCharges, RecordCharges } from "../../model/commands";
import type { MoneyEvent } from "../../model/events";
import { subtractCentavos, type Centavos } from "../../money";
import { addCharge, chargeUseOf, moveApplied, requirePosted, type SettlementPart } from "./balances";

/** What a customer owes for a delivery. */
export const chargeDelivery: SettlementPart<RecordCharges> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { command, chargeTrip: source } = event;
  const companyId = companyOf(state);
  requireCost(source?.companyId === companyId, "Charge settlement scope mismatch");
  validateChargeSource(source, companyId);
  // The request id of the recording command becomes the charge's id, by which applications,
  // corrections and write-offs find it.
  addCharge(state, command.requestId, {
    customerId: source.customer.id,
    tripId: command.tripId,
    total: calculateTripCharges(command, source).totalCentavos,
    version: 1,
    sourceSignature: chargeSourceSignature(source),
  });
};

/** The charge becomes what it should have been; money applied beyond that goes back to where it came from. */
export const correctCharge: SettlementPart<CorrectCharges> = (state, event, entry) => {
  requirePosted(state, event, entry);
  const { actor, command, chargeTrip: source } = event;
  const { chargeId } = command;
  const charge = state.entity("charge-state", chargeId);
  requireCost(
    charge && source && command.expectedVersion === charge.version,
    "Correction settlement source mismatch",
  );
  requireCost(
    actor.role === "owner" &&
      command.tripId === charge.tripId &&
      chargeSourceSignature(source) === charge.sourceSignature,
    "Invalid correction authority or source",
  );

  const total = calculateTripCharges(correctionAsReview(command, source), source).totalCentavos;
  const { applied, writtenOff } = chargeUseOf(state, chargeId);
  // The written-off part cannot be released like a payment, so the new total must at least cover
  // it. An equal total is accepted and leaves nothing for payments.
  requireCost(
    total >= writtenOff,
    "Reverse the linked write-off before reducing charges below the active written-off amount",
  );
  // With 95,000 applied, 10,000 written off and a new total of 30,000, payments may keep 20,000
  // and 75,000 is released. When the new total leaves room, the result is zero or negative and no
  // application is touched.
  releaseApplied(state, event, subtractCentavos(applied, subtractCentavos(total, writtenOff)));
  state.put("charge-state", chargeId, { ...charge, total, version: charge.version + 1 });
};

/** Gives back what was applied too much, from the newest application to the oldest. */
function releaseApplied(
  state: WritableBookState,
  { actor, command, at }: MoneyEvent<CorrectCharges>,
  excessCentavos: Centavos,
): void {
  const { requestId: correctionId, chargeId, reason } = command;
  const allocationIds = state.children("application", chargeId);
  let excess = excessCentavos;
  // Applications are linked in the order they were posted, so counting down starts with the
  // newest. The loop stops as soon as the excess is used up.
  for (let place = allocationIds.length - 1; place >= 0 && excess > 0; place -= 1) {
    const allocationId = allocationIds[place]!;
    const active = state.entity("application-active", allocationId) ?? 0;
    const amountCentavos = Math.min(excess, active);
    // An application that earlier corrections emptied stays in the list. Skipping it avoids a
    // release record of 0.
    if (amountCentavos === 0) continue;

    const { receiptId, origin, method } = state.entity("application", allocationId)!;
    excess -= amountCentavos;
    state.put("application-active", allocationId, active - amountCentavos);
    // The negative amount lowers the use of the fund, of the charge and of their pair together, so
    // the money is available in the receipt again.
    moveApplied(state, receiptId, chargeId, -amountCentavos);
    // One correction can release from several applications, so the key joins both ids.
    state.put("release", `${correctionId}/${allocationId}`, {
      correctionId,
      allocationId,
      receiptId,
      chargeId,
      amountCentavos,
      origin,
      method,
      by: actor.userId,
      at,
      reason,
    });
  }
  // Reached with an excess only if the active amounts add up to less than the charge's applied
  // sum. The correction is then refused.
  requireCost(excess <= 0, "Unresolved excess allocation");
}
