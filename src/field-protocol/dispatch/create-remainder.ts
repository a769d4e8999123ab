/*
 * Makes a new trip of what a delivery left over. `apply` makes sure that there is room and that no
 * trip descends from this one yet, lets `splitTrip` make parent and child, and holds the child
 * against the setup list before adding it.
 */
import { id } from "../../trips/checks";
import { createRemainder as splitTrip } from "../../trips/rules";
import type { Trip } from "../../trips/trip";
import { ensure } from "../field-error";
import { withTrip } from "../state";
import { newDispatchId, version } from "./checks";
import { changedTrip, type DispatchRule } from "./command-rule";
import type { CreateRemainder } from "./commands";
import { requireRoomFor, requireTrip, withNewTrip, type DispatchPlan } from "./plan";
import type { SetupKind } from "./setup-records";

const MEMBERS = ["tripId", "expectedVersion", "childId"] as const;

export const createRemainder: DispatchRule<CreateRemainder> = {
  members: { 1: MEMBERS, 2: MEMBERS },
  check({ tripId, expectedVersion, childId }) {
    id(tripId);
    version(expectedVersion);
    newDispatchId(childId);
  },
  // The receipt is about the parent: for an expected version 4 it says 5, and names the child
  // beside it.
  outcome: (command) => ({ ...changedTrip(command), childId: command.childId }),
  apply(plan, { tripId, expectedVersion, childId }, { actor, mostTrips }) {
    const trip = requireTrip(plan, tripId);
    requireRoomFor(plan, childId, mostTrips);
    ensure(!plan.trips.some(({ parentId }) => parentId === tripId), "conflict");
    const { parent, child } = splitTrip(trip, actor, expectedVersion, childId);
    requireActiveSetup(plan, child);
    // The child is added to a plan that already has the changed parent; built on `plan` itself,
    // the result would lose that change.
    return withNewTrip({ ...plan, trips: withTrip(plan, parent) }, child);
  },
};

/** A trip is not planned again for a customer, site, truck or material that the company gave up. */
function requireActiveSetup({ records }: DispatchPlan, { customer, site, truck, lines }: Trip): void {
  // Returns the record itself, so that its parent and unit can be compared too. A legacy record
  // will do here.
  const active = (kind: SetupKind, recordId: string) =>
    records.find((record) => record.id === recordId && record.kind === kind && record.status === "active");
  ensure(
    active("customer", customer.id) &&
      active("truck", truck.id) &&
      active("site", site.id)?.parentId === customer.id &&
      lines.every((line) => active("material", line.materialId)?.unit === line.unit),
    "conflict",
  );
}
