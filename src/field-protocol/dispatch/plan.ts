import type { Trip } from "../../trips/trip";
import { ensure } from "../field-error";
import type { FieldAssignment } from "../state";
import type { SetupRecord } from "./setup-records";
import type { ScheduleEntry } from "./work-dates";

/** What the office plans with. */
export interface DispatchPlan {
  records: readonly SetupRecord[];
  trips: readonly Trip[];
  assignments: readonly FieldAssignment[];
  schedules: readonly ScheduleEntry[];
}

export function requireTrip({ trips }: DispatchPlan, tripId: string): Trip {
  const trip = trips.find(({ id }) => id === tripId);
  ensure(trip, "conflict");
  return trip;
}

export function requireRoomFor({ trips }: DispatchPlan, newTripId: string, mostTrips: number): void {
  ensure(!trips.some(({ id }) => id === newTripId), "conflict");
  const isFull = `Your company’s records hold ${mostTrips} trips, cancelled ones included, and take no more.`;
  ensure(trips.length < mostTrips, "conflict", isFull);
}

export function withNewTrip(
  { trips, assignments }: Pick<DispatchPlan, "trips" | "assignments">,
  trip: Trip,
): Pick<DispatchPlan, "trips" | "assignments"> {
  return { trips: [...trips, trip], assignments: [...assignments, { tripId: trip.id, version: 1 }] };
}
