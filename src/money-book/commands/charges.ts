/*
 * Records the first charge review of a delivered trip, with the amounts computed from the rates
 * entered. `check` validates the delivery and tries the calculation; `apply` makes sure that the
 * book is the one that was read and that neither the trip nor its delivery report is charged yet,
 * then stores the charge and reserves both keys. Later changes of price are separate corrections,
 * which read the delivery kept here.
 */
import { companyOf, notBefore } from "../book/book-state";
import { calculateTripCharges } from "../charges/charge-calculation";
import { chargeSourceSignature, validateChargeSource } from "../charges/charged-delivery";
import { requireCost } from "../cost-error";
import type { RecordCharges } from "../model/commands";
import type { ChargeRecord } from "../model/records";
import { signatureOf, type CommandRule } from "./command-rule";

export const CHARGE_RECORDED =
  "This trip or delivery source already has a charge review. Preserve the original; do not create a duplicate.";

export const recordCharges: CommandRule<RecordCharges> = {
  capacity: "charges",

  check(state, { command, chargeTrip }) {
    validateChargeSource(chargeTrip, companyOf(state));
    // Run for its refusals alone; `apply` repeats the calculation to get the amounts it stores.
    calculateTripCharges(command, chargeTrip);
  },

  apply(state, { actor, command, at, chargeTrip }) {
    const head = state.head();
    const source = chargeTrip!;
    requireCost(
      head.revision === command.expectedRevision,
      "Local costs or charges changed. Read local records before confirming.",
    );
    // Two keys are needed because a delivery report could come back under another trip ID, which
    // the trip key alone would let through.
    requireCost(
      !state.key("charge-trip", command.tripId) && !state.key("charge-report", source.report.id),
      CHARGE_RECORDED,
    );
    requireCost(notBefore(head.maxAt, at), "Charge review cannot precede existing local evidence");

    // Keeps the whole delivery and the command beside the amounts, so that a correction can be
    // computed from what was charged rather than from the trip as it stands later.
    const charge: ChargeRecord = {
      ...calculateTripCharges(command, source),
      id: command.requestId,
      companyId: head.companyId,
      tripId: command.tripId,
      source,
      command,
      by: actor.userId,
      at,
    };
    const owner = { id: charge.id, index: head.size };
    state.put("charge", charge.id, charge);
    // Both keys point at the same charge. If either were left out, the matching half of the
    // duplicate check above would find nothing.
    state.setKey("charge-trip", charge.tripId, owner);
    state.setKey("charge-report", source.report.id, owner);
  },

  // Leaves out `at`, unlike a correction's signature, so the same review sent again later is
  // recognised as a repeat. Note, rates in their order and delivery must all be equal.
  signature({ actor, command, chargeTrip }) {
    return signatureOf([
      actor.userId,
      actor.companyId,
      command.kind,
      command.requestId,
      command.tripId,
      command.expectedTripVersion,
      command.expectedRevision,
      command.rates.map((rate) => [rate.sourceLineId, rate.ratePesos]),
      command.haulingMode,
      command.haulingPesos,
      command.note,
      command.reviewed,
      chargeSourceSignature(chargeTrip!),
    ]);
  },
};
