/*
 * Checks previewTripMargin against one small trip that each case changes in a single respect or
 * two. The first test pins the whole projection of the unchanged trip, the second shows what makes
 * a margin provisional, and the third shows which message each malformed or contradictory fixture
 * is refused with.
 */
import { expect, test } from "vitest";
import { COST_CATEGORIES } from "../money";
import { previewTripMargin, type MarginFixture } from "./margin-preview";

const record = { companyId: "north", tripId: "trip-1" };
/**
 * The only cost of the base trip: 1000 charged less 300 approved leaves the 700 that the tests
 * expect.
 */
const fuel = { ...record, id: "fuel", category: "fuel", amountCentavos: 300, review: "approved" } as const;
/**
 * Spreads fuel to stay on the same company and trip; only the id, category, amount and review
 * differ.
 */
const toll = { ...fuel, id: "toll", category: "toll", amountCentavos: 50, review: "pending" } as const;
const charge = { ...record, id: "charge", amountCentavos: 1000 };
/**
 * An override replaces a whole property and isn't merged into it, so costs must name fuel again to
 * keep it. Without overrides the trip is complete.
 */
const fixture = (overrides: Partial<MarginFixture> = {}): MarginFixture => ({
  ...record,
  tripState: "confirmed",
  chargesComplete: true,
  charges: [charge],
  costs: [fuel],
  coverage: COST_CATEGORIES.map((category) => ({ category, state: "complete" })),
  ...overrides,
});

test("a made-up trip shows charges less approved costs", () => {
  expect(previewTripMargin(fixture())).toEqual({
    ...record,
    currency: "PHP",
    chargeCentavos: 1000,
    approvedCostCentavos: 300,
    recordedMarginCentavos: 700,
    pendingCostCount: 0,
    unknownCategories: [],
    completeness: "costs_complete",
    source: "local_fixture",
    basis: "charges_minus_approved_direct_costs",
  });
});

// Each row gives a name, the changes to the base trip and the part of the result to look at. The
// pending toll of 50 is counted but not subtracted, so the margin stays at 700. The cancelled trip
// has no charges, hence 0 - 300 = -300, and its empty coverage leaves all categories unknown.
test.each<[string, Partial<MarginFixture>, object]>([
  ["a pending cost", { costs: [fuel, toll] }, { recordedMarginCentavos: 700, pendingCostCount: 1 }],
  ["charges still to come", { chargesComplete: false }, { recordedMarginCentavos: 700 }],
  [
    "an open category",
    { coverage: fixture().coverage.filter(({ category }) => category !== "toll") },
    { unknownCategories: ["toll"] },
  ],
  [
    "a cancelled trip's loss",
    { tripState: "cancelled", charges: [], coverage: [] },
    { recordedMarginCentavos: -300, unknownCategories: COST_CATEGORIES },
  ],
])("%s makes the margin provisional", (_name, changes, result) => {
  // toMatchObject compares only the named fields, so a case needn't repeat the rest of the
  // projection.
  expect(previewTripMargin(fixture(changes))).toMatchObject({ ...result, completeness: "provisional" });
});

// The casts to never let values through that the types forbid, since the checks under test work at
// run time. Each case breaks one rule and leaves the rest of the trip valid, so that its message
// comes from the intended check.
test.each<[string, MarginFixture, string]>([
  ["no fixture", null as never, "Invalid margin fixture"],
  ["a malformed id", fixture({ tripId: "trip/1" }), "Invalid record identifier"],
  ["an open trip", fixture({ tripState: "planned" as never }), "Trip is not ready for this projection"],
  ["no word on the charges", fixture({ chargesComplete: 1 as never }), "Charge completeness is required"],
  ["no costs", fixture({ costs: undefined as never }), "Expected record list"],
  ["a charge that is no record", fixture({ charges: [null as never] }), "Invalid record"],
  [
    "another trip's cost",
    fixture({ costs: [{ ...fuel, tripId: "trip-2" }] }),
    "Linked record scope mismatch",
  ],
  ["a charge twice", fixture({ charges: [charge, charge] }), "Duplicate source record"],
  ["no coverage", fixture({ coverage: null as never }), "Expected category coverage"],
  [
    "an unknown state",
    fixture({ coverage: [{ category: "fuel", state: "done" as never }] }),
    "Invalid cost coverage",
  ],
  [
    "a category twice",
    fixture({ coverage: [...fixture().coverage, { category: "fuel", state: "unknown" }] }),
    "Duplicate category coverage",
  ],
  ["half a centavo", fixture({ charges: [{ ...charge, amountCentavos: 0.5 }] }), "Invalid integer centavos"],
  ["a rejected cost", fixture({ costs: [{ ...fuel, review: "rejected" as never }] }), "Invalid direct cost"],
  [
    "a cost of a kind that the trip has not",
    fixture({ coverage: [{ category: "fuel", state: "not_applicable" }] }),
    "Cost conflicts with not-applicable category",
  ],
  [
    "a charge for a cancelled trip",
    fixture({ tripState: "cancelled" }),
    "Cancellation charge exception is outside this local foundation",
  ],
])("refuses %s", (_name, refused, message) => {
  // A string given to toThrow has to occur in the error's message.
  expect(() => previewTripMargin(refused)).toThrow(message);
});
