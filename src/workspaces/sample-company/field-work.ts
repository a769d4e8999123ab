/*
 * Builds the field state that a sample company starts with. The trips go through the same `draft`
 * and `assign` rules as other trips instead of being written out finished. Each call builds the
 * state anew from the company id.
 */
import { emptyFieldState, type FieldState } from "../../field-protocol/state";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { assign, draft, type DraftInput } from "../../trips/rules";
import { sampleDriver, sampleOwner, workspaceCompanies } from "./accounts";

/** Marks the tokens of this device's field workspace, which takes no others. */
export const fieldAudience = "pantrova-field-workspace-local-v1";

const TRIP_IDS = ["FIELD-001", "FIELD-002", "FIELD-003"];

/** What a sample company's drivers and office begin with: three trips, planned and given to the driver. */
export function initialFieldState(companyId: string): FieldState {
  if (!workspaceCompanies.some(({ id }) => id === companyId)) throw new Error("Unknown field sample company");
  // The sample owner and driver belong to both companies, so the same two people fit either id.
  const owner: ActorFacts = { companyId, userId: sampleOwner.id, role: "owner", active: true, aal: "aal2" };
  const driver = { companyId, userId: sampleDriver.id, role: "driver", active: true };
  const record = (id: string, label: string) => ({ id, companyId, active: true, label });

  // Kept apart because the site must name the same customer by its id.
  const customer = record("field-customer", "Sample Builders");
  const plan: Omit<DraftInput, "id"> = {
    customer,
    site: { ...record("field-site", "Sample unloading site"), customerId: customer.id },
    truck: record("field-truck", "Sample Truck"),
    lines: [
      { id: "field-line", material: { ...record("field-gravel", "Gravel"), unit: "m3" }, quantity: "4" },
    ],
  };
  const trips = TRIP_IDS.map((id) => {
    const trip = draft(owner, { id, ...plan });
    // `assign` is given the version that `draft` has just produced. The assignments below take
    // theirs from the assigned trip, so the two agree.
    return assign(trip, owner, trip.version, driver);
  });
  return {
    ...emptyFieldState(companyId),
    trips,
    assignments: trips.map(({ id, version }) => ({ tripId: id, version })),
  };
}
