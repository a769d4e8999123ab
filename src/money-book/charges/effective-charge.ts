import { isCanonicalTime } from "../../basics/dates";
import { groupedBy } from "../../basics/grouped";
import { rememberFrozen } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { RecordCharges } from "../model/commands";
import type { ChargeCalculation, ChargeCorrection, ChargeRecord } from "../model/records";
import { subtractCentavos } from "../money";
import { calculateTripCharges, correctionAsReview, isSameCalculation } from "./charge-calculation";

interface ChargeSheet {
  amounts: ChargeCalculation;
  /** The review or, for a correction, the review that it amounts to (`correctionAsReview`). */
  command: RecordCharges;
}

/** A charge right after its review, or right after one of its corrections. */
interface ChargeVersion extends ChargeSheet {
  /** 1 for the review, and one more for each correction. */
  version: number;
  at: string;
}

/** A charge as its corrections leave it. */
export interface EffectiveChargeReview extends Omit<ChargeVersion, "at"> {
  corrections: readonly ChargeCorrection[];
}

export function effectiveChargeReview(
  book: Pick<MoneyBook, "companyId" | "chargeCorrections">,
  charge: ChargeRecord,
): EffectiveChargeReview {
  return effectiveChargeReviewOf(book.companyId, charge, correctionsByCharge(book).get(charge.id) ?? []);
}

/**
 * Works out a charge with its corrections, oldest first. Each must follow from the one before it, and its
 * amounts from the delivery that is kept with the charge.
 */
export function effectiveChargeReviewOf(
  companyId: string,
  charge: ChargeRecord,
  corrections: readonly ChargeCorrection[],
): EffectiveChargeReview {
  let current = firstVersion(charge);
  const earlierIds = new Set<string>();
  for (const correction of corrections) {
    let step = verifiedSteps.get(correction);
    if (step?.before !== current || correction.companyId !== companyId) {
      requireLinked(correction, companyId, charge, current, earlierIds);
      step = { before: current, after: nextVersion(correction, charge, current) };
      if (Object.isFrozen(correction)) verifiedSteps.set(correction, step);
    }
    current = step.after;
    earlierIds.add(correction.id);
  }
  const { amounts, command, version } = current;
  return { amounts, command, version, corrections };
}

/** Each charge's corrections in book order, grouped once for a whole book. */
export const correctionsByCharge = rememberFrozen(
  ({ chargeCorrections = [] }: Pick<MoneyBook, "chargeCorrections">) =>
    groupedBy(chargeCorrections, (correction) => correction.chargeId),
);

/** A new reason alone corrects nothing; another hauling mode does, even at the same amounts. */
export function requireChangedSheet(before: ChargeSheet, after: ChargeSheet): void {
  requireCost(
    economicSignature(before) !== economicSignature(after),
    "Charge correction has no changed rates or hauling.",
  );
}

/**
 * For each correction that was checked, the charge before and after it. It counts only while the charge
 * before it is the same object. So a long chain is checked once, not anew for each correction.
 */
const verifiedSteps = new WeakMap<ChargeCorrection, { before: ChargeVersion; after: ChargeVersion }>();

const firstVersion = rememberFrozen(({ command, source, at }: ChargeRecord): ChargeVersion => {
  return { amounts: calculateTripCharges(command, source), command, version: 1, at };
});

function requireLinked(
  correction: ChargeCorrection,
  companyId: string,
  charge: ChargeRecord,
  before: ChargeVersion,
  earlierIds: ReadonlySet<string>,
): void {
  const { id, command, version, at } = correction;
  expenseId(id);
  expenseId(correction.by);
  expenseText(command.reason, "Correction reason");
  requireCost(
    correction.companyId === companyId &&
      correction.tripId === charge.tripId &&
      id === command.requestId &&
      command.chargeId === charge.id &&
      command.tripId === charge.tripId &&
      version === before.version + 1 &&
      command.expectedVersion === before.version &&
      !earlierIds.has(id),
    "Invalid linked charge correction",
  );
  requireCost(isCanonicalTime(at) && before.at <= at, "Invalid correction chronology");
}

function nextVersion(
  correction: ChargeCorrection,
  { source }: ChargeRecord,
  before: ChargeVersion,
): ChargeVersion {
  const command = Object.freeze(correctionAsReview(correction.command, source));
  const amounts = calculateTripCharges(command, source);
  const previousTotal = before.amounts.totalCentavos;
  requireCost(
    correction.previousTotalCentavos === previousTotal &&
      correction.deltaCentavos === subtractCentavos(amounts.totalCentavos, previousTotal) &&
      isSameCalculation(correction, amounts),
    "Correction amounts do not match preserved source",
  );
  const after = { amounts, command, version: correction.version, at: correction.at };
  requireChangedSheet(before, after);
  return after;
}

function economicSignature({ amounts, command }: ChargeSheet): string {
  return JSON.stringify([
    amounts.lines.map((line) => [line.sourceLineId, line.rateCentavos]),
    command.haulingMode,
    amounts.haulingCentavos,
  ]);
}
