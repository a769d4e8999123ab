/*
 * Turns reviewed rates and hauling into exact centavo amounts for a confirmed delivery. The source
 * and the command are checked first, then rates are matched to lines by id, each line is rounded
 * by itself, and the rounded amounts are summed with hauling. Corrections take the same path after
 * being reshaped into a review, and stored amounts are checked by comparing them with a fresh
 * calculation. Nothing here keeps state between calls.
 */
import { deepFreeze, isRecord } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { expenseText } from "../checks";
import { CostError, requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { CorrectCharges, HaulingMode, RateSheet, RecordCharges } from "../model/commands";
import type { ChargeCalculation, ChargeLine } from "../model/records";
import type { ChargeSource, ChargeSourceLine } from "../model/snapshots";
import { parsePesos, roundedLineCentavos, sumCentavos, type Centavos } from "../money";
import { validateChargeSource } from "./charged-delivery";

const HAULING_MODES: readonly HaulingMode[] = ["included", "separate", "none"];

/**
 * What the customer owes for a confirmed delivery at these rates. It needs no book, so forms can show the
 * amounts before anything is sent, and a stored charge can be worked out again at any time.
 */
export function calculateTripCharges(command: RecordCharges, source: ChargeSource): ChargeCalculation {
  // The optional access lets a null source reach the validation and get its message there. The
  // company is the source's own, so this shows that customer, site, report and lines agree with
  // it, not which book they belong to.
  validateChargeSource(source, source?.companyId);
  expenseId(command.requestId);
  expenseId(command.tripId);
  expenseText(command.note, "Charge review note");
  // A review counts only for the trip version that it was made from, so one made before the trip
  // changed has to start from the new source.
  requireCost(
    source.id === command.tripId && source.version === command.expectedTripVersion,
    "Confirmed trip changed. Read the source before charging.",
  );
  requireCost(
    isWhole(command.expectedRevision, 0) && command.reviewed === true,
    "Confirm that all material rates and hauling were reviewed.",
    "verified",
  );

  const ratesByLine = readRates(command.rates, source.lines);
  // The `!` holds because `readRates` returns only after finding one rate for each line.
  const lines = source.lines.map((line) => chargeLine(line, ratesByLine.get(line.id)!));
  const haulingCentavos = readHauling(command);
  const totalCentavos = sumCentavos([...lines.map((line) => line.amountCentavos), haulingCentavos]);
  return deepFreeze({ lines, haulingCentavos, totalCentavos });
}

/**
 * Turns a correction into the review that it would have been as the delivery's first one, so that both are
 * calculated in the same way.
 */
export function correctionAsReview(correction: CorrectCharges, source: ChargeSource): RecordCharges {
  // The reason takes the place of the note and must pass the same text check. The trip version
  // comes from the source itself, so that comparison cannot fail for a correction. `chargeId` and
  // `expectedVersion` have no place in a review and are left out.
  const { requestId, tripId, expectedRevision, rates, haulingMode, haulingPesos, reviewed } = correction;
  return {
    kind: "record-charges",
    requestId,
    tripId,
    expectedTripVersion: source.version,
    expectedRevision,
    rates,
    haulingMode,
    haulingPesos,
    note: correction.reason,
    reviewed,
  };
}

/** Whether stored amounts are the computed ones, line by line. */
export function isSameCalculation(stored: ChargeCalculation, computed: ChargeCalculation): boolean {
  // The lengths must be compared before the lines: `every` walks only the computed ones, so an
  // extra stored line would otherwise go unnoticed, and a missing one would be read as undefined.
  return (
    stored.haulingCentavos === computed.haulingCentavos &&
    stored.totalCentavos === computed.totalCentavos &&
    stored.lines.length === computed.lines.length &&
    computed.lines.every((line, index) => isSameLine(stored.lines[index]!, line))
  );
}

/** A rate for each line of the delivery, in whatever order the office entered them. */
function readRates(
  rates: RateSheet["rates"],
  lines: readonly ChargeSourceLine[],
): ReadonlyMap<string, Centavos> {
  if (!Array.isArray(rates) || rates.length !== lines.length) {
    // The input may be no array at all, or hold entries that are null, so the search for the first
    // unrated line allows for both. With too many rates there may be no such line, and the error
    // then names none.
    const rated: readonly RateSheet["rates"][number][] = Array.isArray(rates) ? rates : [];
    const missing = lines.find(({ id }) => !rated.some((rate) => rate?.sourceLineId === id));
    throw new CostError(
      "Enter a rate for every confirmed material line.",
      undefined,
      missing && `rate ${missing.id}`,
    );
  }
  const lineIds = new Set(lines.map((line) => line.id));
  const ratesByLine = new Map<string, Centavos>();
  // The counts are equal here, so known ids without repeats must cover every line. With two lines,
  // rates for `line-1` and `line-3` fail at the second, as do two for `line-1`.
  for (const rate of rates as RateSheet["rates"]) {
    requireCost(isRecord(rate), "Duplicate or unknown charge rate line");
    expenseId(rate.sourceLineId);
    requireCost(
      lineIds.has(rate.sourceLineId) && !ratesByLine.has(rate.sourceLineId),
      "Duplicate or unknown charge rate line",
    );
    ratesByLine.set(rate.sourceLineId, parsePesos(rate.ratePesos, `rate ${rate.sourceLineId}`));
  }
  return ratesByLine;
}

function chargeLine(line: ChargeSourceLine, rateCentavos: Centavos): ChargeLine {
  const { id: sourceLineId, label, unit, quantityMilli } = line;
  // A line of which nothing was delivered costs nothing whatever its rate, and still keeps that
  // rate in the result.
  const amountCentavos = quantityMilli === 0 ? 0 : roundedLineCentavos(quantityMilli, rateCentavos);
  return { sourceLineId, label, unit, quantityMilli, rateCentavos, amountCentavos };
}

function readHauling({ haulingMode, haulingPesos }: RateSheet): Centavos {
  requireCost(HAULING_MODES.includes(haulingMode), "Choose how hauling is charged.", "mode");
  const haulingCentavos = parsePesos(haulingPesos, "hauling");
  // The parsed amount decides, not the text: "0.00" is refused as a separate fee, and accepted
  // when hauling is included or absent.
  requireCost(
    haulingMode === "separate" ? haulingCentavos > 0 : haulingCentavos === 0,
    "Separate hauling must be positive; included or no hauling must be zero.",
    "hauling",
  );
  return haulingCentavos;
}

/**
 * Label, unit and quantity count too, so a stored line that shows another material is different
 * even at the same amount.
 */
function isSameLine(stored: ChargeLine, computed: ChargeLine): boolean {
  return (
    stored.sourceLineId === computed.sourceLineId &&
    stored.label === computed.label &&
    stored.unit === computed.unit &&
    stored.quantityMilli === computed.quantityMilli &&
    stored.rateCentavos === computed.rateCentavos &&
    stored.amountCentavos === computed.amountCentavos
  );
}
