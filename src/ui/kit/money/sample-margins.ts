/*
 * Supplies three made-up trips that show how a margin looks with costs missing, with all costs
 * known and with a loss. Small builders give charges, costs and coverage the same company and
 * trip, and the complete trip serves as the base from which the other two are spread. Amounts are
 * in centavos.
 */
import type { CoverageState } from "../../../money-book/model/commands";
import { COST_CATEGORIES, type Centavos, type CostCategory } from "../../../money-book/money";
import type { MarginFixture } from "../../../money-book/views/margin-preview";

/** A made-up trip, and what its margin shows. */
export interface SampleMarginScenario {
  readonly key: "incomplete" | "complete" | "loss";
  readonly title: string;
  readonly explanation: string;
  readonly fixture: Readonly<MarginFixture>;
}

const TRIP = { companyId: "sample-margin-company", tripId: "sample-margin-trip" };

const charge = (id: string, amountCentavos: Centavos) => ({ id, ...TRIP, amountCentavos });
/**
 * The id comes from the category alone, so two costs of one category in the same fixture would
 * share an id. A variant therefore replaces the list of costs and doesn't add to it.
 */
const cost = (
  category: CostCategory,
  amountCentavos: Centavos,
  review: "approved" | "pending" = "approved",
) => ({
  ...charge(`sample-${category}-cost`, amountCentavos),
  category,
  review,
});

/** Every category that isn't named does not apply to the trip. */
const coverage = (states: Readonly<Partial<Record<CostCategory, CoverageState>>>) =>
  COST_CATEGORIES.map((category) => ({ category, state: states[category] ?? "not_applicable" }));

const MATERIAL = cost("material", 400_000);
const FUEL = cost("fuel", 150_000);

/**
 * Charges of 1_200_000 less costs of 650_000 leave 550_000 centavos, or 5,500 pesos.
 */
const COMPLETE: Readonly<MarginFixture> = {
  ...TRIP,
  tripState: "confirmed",
  chargesComplete: true,
  charges: [charge("sample-sale", 1_000_000), charge("sample-hauling", 200_000)],
  costs: [MATERIAL, FUEL, cost("driver", 100_000)],
  coverage: coverage({ material: "complete", fuel: "complete", driver: "complete" }),
};

/**
 * Each variant has to restate its coverage in full, because the spread replaces the whole list.
 * The loss has no charges against 150_000 of fuel, which makes -150_000; it keeps chargesComplete,
 * so the empty list reads as final.
 */
export const sampleMargins: readonly SampleMarginScenario[] = [
  {
    key: "incomplete",
    title: "Incomplete costs",
    explanation:
      "Fuel and driver costs are still incomplete. The pending fuel claim is excluded until reviewed.",
    fixture: {
      ...COMPLETE,
      costs: [MATERIAL, cost("fuel", 50_000, "pending")],
      coverage: coverage({ material: "complete", fuel: "unknown", driver: "unknown" }),
    },
  },
  {
    key: "complete",
    title: "Complete costs",
    explanation:
      "All sample costs are accounted for. The material expense is incurred but unpaid; it still counts toward margin.",
    fixture: COMPLETE,
  },
  {
    key: "loss",
    title: "Failed-trip loss",
    explanation:
      "This sample failed trip has no charge, but its approved fuel cost remains. Failure does not erase incurred costs.",
    fixture: {
      ...COMPLETE,
      tripState: "failed",
      charges: [],
      costs: [FUEL],
      coverage: coverage({ fuel: "complete" }),
    },
  },
];
