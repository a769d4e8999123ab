/*
 * Works out the margin of a single trip from its charges and approved direct costs. requireFixture
 * first checks shape, ownership and duplicates; previewTripMargin then checks the amounts and how
 * costs, coverage and trip state fit together, and only after that calculates. The result is
 * frozen and says whether the margin is final or provisional.
 */
import { isIdentifier } from "../../basics/identifiers";
import { deepFreeze, isRecord } from "../../basics/records";
import { requireCost } from "../cost-error";
import { COVERAGE_STATES } from "../costs/cost-attribution";
import type { CoverageState } from "../model/commands";
import {
  centavos,
  COST_CATEGORIES,
  subtractCentavos,
  sumCentavos,
  type Centavos,
  type CostCategory,
} from "../money";

/** A made-up trip that shows how a margin comes about. */
export interface MarginFixture {
  companyId: string;
  tripId: string;
  /**
   * A cancelled trip is accepted only while its charges come to zero.
   */
  tripState: "confirmed" | "failed" | "cancelled";
  /** Whether all charges of the trip are entered. */
  chargesComplete: boolean;
  charges: readonly FixtureRecord[];
  costs: readonly FixtureCost[];
  /** A category without an entry is unknown. */
  coverage: readonly { category: CostCategory; state: CoverageState }[];
}

/**
 * Repeats the company and trip so that each record can be checked against the fixture it stands
 * in.
 */
interface FixtureRecord {
  id: string;
  companyId: string;
  tripId: string;
  amountCentavos: Centavos;
}

interface FixtureCost extends FixtureRecord {
  category: CostCategory;
  review: "approved" | "pending";
}

export interface MarginProjection {
  companyId: string;
  tripId: string;
  currency: "PHP";
  chargeCentavos: Centavos;
  approvedCostCentavos: Centavos;
  /** Below zero for a loss. */
  recordedMarginCentavos: Centavos;
  /**
   * Pending costs are only counted. Their amounts are in neither the approved cost nor the margin.
   */
  pendingCostCount: number;
  /**
   * Holds categories without a coverage entry as well as those entered as unknown.
   */
  unknownCategories: readonly CostCategory[];
  completeness: "costs_complete" | "provisional";
  source: "local_fixture";
  basis: "charges_minus_approved_direct_costs";
}

/**
 * Typed as unknown so that includes accepts any value, while satisfies still checks the entries
 * against the declared states.
 */
const TRIP_STATES: readonly unknown[] = [
  "confirmed",
  "failed",
  "cancelled",
] satisfies MarginFixture["tripState"][];

/** The margin rule of the book, shown on a made-up trip. */
export function previewTripMargin(fixture: MarginFixture): MarginProjection {
  // Has to come first: the lines below destructure the fixture and walk its lists without checking
  // them again.
  requireFixture(fixture);
  const { companyId, tripId, charges, costs } = fixture;
  // No entry can overwrite another, because requireFixture refuses a category that is covered
  // twice.
  const states = new Map(fixture.coverage.map(({ category, state }) => [category, state]));

  const chargeCentavos = sumCentavos(charges.map((charge) => charge.amountCentavos));
  for (const { category, review, amountCentavos } of costs) {
    requireCost(
      COST_CATEGORIES.includes(category) && (review === "approved" || review === "pending"),
      "Invalid direct cost",
    );
    // Called only for its check. The sum below reads approved amounts alone, so a bad amount on a
    // pending cost would otherwise pass.
    centavos(amountCentavos);
    // A category without an entry passes here and makes the margin provisional instead.
    requireCost(states.get(category) !== "not_applicable", "Cost conflicts with not-applicable category");
  }
  // The costs of a cancelled trip still count: with no charges and 300 approved, the margin is
  // -300.
  requireCost(
    fixture.tripState !== "cancelled" || chargeCentavos === 0,
    "Cancellation charge exception is outside this local foundation",
  );

  const approved = costs.filter((cost) => cost.review === "approved");
  const approvedCostCentavos = sumCentavos(approved.map((cost) => cost.amountCentavos));
  // The subtraction is right only because the loop above has refused any review other than
  // approved or pending.
  const pendingCostCount = costs.length - approved.length;
  const unknownCategories = COST_CATEGORIES.filter(
    (category) => (states.get(category) ?? "unknown") === "unknown",
  );
  // All three must hold. One pending cost makes the margin provisional even when the charges are
  // complete and no category is unknown.
  const complete = fixture.chargesComplete && unknownCategories.length === 0 && pendingCostCount === 0;
  return deepFreeze({
    companyId,
    tripId,
    currency: "PHP",
    chargeCentavos,
    approvedCostCentavos,
    recordedMarginCentavos: subtractCentavos(chargeCentavos, approvedCostCentavos),
    pendingCostCount,
    unknownCategories,
    completeness: complete ? "costs_complete" : "provisional",
    source: "local_fixture",
    basis: "charges_minus_approved_direct_costs",
  });
}

/**
 * Takes unknown, because the declared type of a fixture proves nothing at run time.
 */
function requireFixture(fixture: unknown): void {
  requireCost(isRecord(fixture), "Invalid margin fixture");
  const { companyId, tripId, coverage } = fixture;
  requireCost(isIdentifier(companyId) && isIdentifier(tripId), "Invalid record identifier");
  requireCost(TRIP_STATES.includes(fixture["tripState"]), "Trip is not ready for this projection");
  // Only a real boolean will do; a 1 is refused, although it would count as true later.
  requireCost(typeof fixture["chargesComplete"] === "boolean", "Charge completeness is required");
  requireLinkedRecords(fixture["charges"], companyId, tripId);
  requireLinkedRecords(fixture["costs"], companyId, tripId);

  requireCost(Array.isArray(coverage), "Expected category coverage");
  const covered = new Set<unknown>();
  for (const entry of coverage as unknown[]) {
    requireCost(
      isRecord(entry) &&
        COST_CATEGORIES.includes(entry["category"] as CostCategory) &&
        COVERAGE_STATES.includes(entry["state"] as CoverageState),
      "Invalid cost coverage",
    );
    // Two entries for one category could contradict each other, and the later would win in the
    // map.
    requireCost(!covered.has(entry["category"]), "Duplicate category coverage");
    covered.add(entry["category"]);
  }
}

/**
 * Ids must be unique within one list only; a charge and a cost may share one.
 */
function requireLinkedRecords(records: unknown, companyId: string, tripId: string): void {
  requireCost(Array.isArray(records), "Expected record list");
  const ids = new Set<unknown>();
  for (const record of records as unknown[]) {
    requireCost(isRecord(record), "Invalid record");
    requireCost(isIdentifier(record["id"]), "Invalid record identifier");
    // Keeps the money of another trip or company out of the sums.
    requireCost(
      record["companyId"] === companyId && record["tripId"] === tripId,
      "Linked record scope mismatch",
    );
    requireCost(!ids.has(record["id"]), "Duplicate source record");
    ids.add(record["id"]);
  }
}
