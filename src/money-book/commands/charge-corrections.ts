/*
 * Lets the owner replace the rates and hauling of a charge that is already recorded, while the
 * charge itself stays untouched. `check` tests the command and compares the delivery sent with it
 * to the one stored in the charge; `apply` then works out which amounts are in force, computes the
 * new ones and stores a correction linked to the charge. Each correction builds on the links left
 * by those before it, so the versions and totals form a chain.
 */
import { isWhole } from "../../basics/whole-numbers";
import { companyOf, notBefore, type BookState } from "../book/book-state";
import { calculateTripCharges, correctionAsReview } from "../charges/charge-calculation";
import { chargeSourceSignature, validateChargeSource } from "../charges/charged-delivery";
import { effectiveChargeReviewOf, requireChangedSheet } from "../charges/effective-charge";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { CorrectCharges } from "../model/commands";
import type { ChargeCorrection, ChargeRecord } from "../model/records";
import { subtractCentavos } from "../money";
import { signatureOf, type CommandRule } from "./command-rule";

export const correctCharges: CommandRule<CorrectCharges> = {
  capacity: "corrections",
  needs: ["S"],

  check(state, { actor, command, chargeTrip }) {
    requireCost(actor.role === "owner", "Only the owner can correct charges.");
    expenseId(command.chargeId);
    expenseId(command.tripId);
    expenseText(command.reason, "Correction reason");
    requireCost(isWhole(command.expectedVersion, 1), "Invalid charge version");
    // Finds the charge first, since the comparison of deliveries below needs its stored source.
    const charge = correctedCharge(state, command);
    validateChargeSource(chargeTrip, companyOf(state));
    requireCost(
      chargeSourceSignature(charge.source) === chargeSourceSignature(chargeTrip),
      "Original charge source changed. Read its preserved history.",
    );
    // The result is dropped: this run is for its refusals, such as a missing rate. `apply`
    // computes the amounts again from the stored delivery.
    calculateTripCharges(correctionAsReview(command, chargeTrip), chargeTrip);
  },

  apply(state, { actor, command, at }) {
    const head = state.head();
    const charge = correctedCharge(state, command);
    // The charge with its corrections so far. Without any correction its version is 1, so the
    // first correction becomes version 2.
    const effective = effectiveChargeReviewOf(head.companyId, charge, correctionsOf(state, charge));
    // The revision catches any other entry made in the book since the owner read it, and the
    // version catches another correction of this charge. Both must match.
    requireCost(
      head.revision === command.expectedRevision && effective.version === command.expectedVersion,
      "Charges or costs changed. Read local records before correcting.",
    );
    requireCost(notBefore(head.maxAt, at), "Correction cannot precede existing local evidence");

    // The delivery as it was charged, not as its trip stands now.
    const review = correctionAsReview(command, charge.source);
    const amounts = calculateTripCharges(review, charge.source);
    // Refuses a correction that changes neither rates nor hauling, such as one with only a new
    // reason. It compares the sheets, not just the totals, so an equal total can pass.
    requireChangedSheet(effective, { amounts, command: review });

    const previousTotalCentavos = effective.amounts.totalCentavos;
    // For example, 85,000 over a previous 105,000 is stored as version 2 with a difference of
    // -20,000; a later 135,000 becomes version 3 with 50,000.
    const correction: ChargeCorrection = {
      ...amounts,
      id: command.requestId,
      companyId: head.companyId,
      chargeId: charge.id,
      tripId: charge.tripId,
      version: effective.version + 1,
      previousTotalCentavos,
      deltaCentavos: subtractCentavos(amounts.totalCentavos, previousTotalCentavos),
      command,
      by: actor.userId,
      at,
    };
    state.put("correction", correction.id, correction);
    // `correctionsOf` finds corrections through this link. Without it the next correction would
    // start from an outdated total and version.
    state.link("correction", charge.id, correction.id);
  },

  // Includes `at`, so a repeat counts as the same request only with its original time. The rates
  // are listed in order, so reordering them also makes a different request.
  signature({ actor, command, at, chargeTrip }) {
    return signatureOf([
      actor.userId,
      actor.companyId,
      at,
      command.kind,
      command.requestId,
      command.chargeId,
      command.tripId,
      command.expectedVersion,
      command.expectedRevision,
      command.rates.map((rate) => [rate.sourceLineId, rate.ratePesos]),
      command.haulingMode,
      command.haulingPesos,
      command.reason,
      command.reviewed,
      chargeSourceSignature(chargeTrip!),
    ]);
  },
};

/**
 * Used by both `check` and `apply`. An unknown charge, another company's charge and a charge of
 * another trip get the same refusal.
 */
function correctedCharge(state: BookState, { chargeId, tripId }: CorrectCharges): ChargeRecord {
  const charge = state.entity("charge", chargeId);
  requireCost(
    charge && charge.companyId === companyOf(state) && charge.tripId === tripId,
    "Original charge review unavailable",
  );
  return charge;
}

/**
 * Reads the linked corrections in the order the state lists them, and refuses a link whose
 * correction is absent rather than skipping it, which would give a wrong total in force.
 */
function correctionsOf(state: BookState, charge: ChargeRecord): ChargeCorrection[] {
  return state.children("correction", charge.id).map((id) => {
    const correction = state.entity("correction", id);
    requireCost(correction, "Invalid linked charge correction");
    return correction;
  });
}
