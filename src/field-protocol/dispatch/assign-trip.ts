/*
 * Gives a trip to a driver, or takes it back when `driverId` is null. `apply` looks up trip and
 * driver, lets `assign` make the changed trip and then checks how much the driver already has. It
 * returns the trip list together with the raised assignment version.
 */
import { HIGHEST_VERSION } from "../../app-api/api-checks";
import { id } from "../../trips/checks";
import { assign } from "../../trips/rules";
import { ensure } from "../field-error";
import { assignmentVersion, withTrip } from "../state";
import { version } from "./checks";
import { changedTrip, type DispatchRule } from "./command-rule";
import type { AssignTrip } from "./commands";
import { requireTrip } from "./plan";

const MEMBERS = ["tripId", "expectedVersion", "driverId"] as const;

export const assignTrip: DispatchRule<AssignTrip> = {
  members: { 1: MEMBERS, 2: MEMBERS },
  check({ tripId, expectedVersion, driverId }) {
    id(tripId);
    version(expectedVersion);
    if (driverId !== null) id(driverId);
  },
  outcome: changedTrip,
  apply(plan, { tripId, expectedVersion, driverId }, { actor, driver, mostAssigned }) {
    const trip = requireTrip(plan, tripId);
    const assignee = driverId === null ? null : driver(driverId);
    ensure(driverId === null || assignee, "forbidden");
    const assigned = assign(trip, actor, expectedVersion, assignee);
    // A trip that is already theirs may be assigned again even at the limit. With a limit of 50,
    // 49 other trips leave room for this one and 50 do not.
    const theirs = plan.trips.filter((one) => one.state === "assigned" && one.driverId === driverId);
    const isFull = `This driver has ${mostAssigned} trips to deliver, as many as a phone takes along. Assign this one later, or to another driver.`;
    ensure(driverId === null || theirs.includes(trip) || theirs.length < mostAssigned, "conflict", isFull);
    // The new version tells the driver's reports apart from those of the driver before.
    const current = assignmentVersion(plan, tripId);
    // A trip without an assignment has to fail here, since the `map` below would find nothing to
    // raise.
    ensure(current !== undefined && current < HIGHEST_VERSION, "unavailable");
    return {
      trips: withTrip(plan, assigned),
      assignments: plan.assignments.map((assignment) =>
        assignment.tripId === tripId ? { tripId, version: current + 1 } : assignment,
      ),
    };
  },
};
