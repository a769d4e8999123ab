/*
 * Calls off a trip for a stated reason: `check` vets the values, and `apply` puts what `cancel`
 * returns in the trip's place.
 */
import { id } from "../../trips/checks";
import { cancel, LONGEST_REASON } from "../../trips/rules";
import { withTrip } from "../state";
import { dispatchText, version } from "./checks";
import { changedTrip, type DispatchRule } from "./command-rule";
import type { CancelTrip } from "./commands";
import { requireTrip } from "./plan";

const MEMBERS = ["tripId", "expectedVersion", "reason"] as const;

export const cancelTrip: DispatchRule<CancelTrip> = {
  members: { 1: MEMBERS, 2: MEMBERS },
  check({ tripId, expectedVersion, reason }) {
    id(tripId);
    version(expectedVersion);
    dispatchText(reason, LONGEST_REASON);
  },
  outcome: changedTrip,
  // Just the trips are returned, so the trip's assignment and schedule stay in the state as they
  // were.
  apply: (plan, { tripId, expectedVersion, reason }, { actor }) => ({
    trips: withTrip(plan, cancel(requireTrip(plan, tripId), actor, expectedVersion, reason)),
  }),
};
