import type { DriverFacts } from "../../../money-book/model/snapshots";
import { isOpenTrip } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";

/** Who drives a trip, or why there is no name. */
export function driverOf({ driverId }: Trip, drivers: readonly DriverFacts[]): string {
  if (driverId === null) return "Unassigned";
  return drivers.find(({ id }) => id === driverId)?.label ?? "Unavailable Driver";
}

/** Nobody will set out: the trip was given to no driver yet, or to one who has left the company. */
export const lacksDriver = (trip: Trip, drivers: readonly DriverFacts[]): boolean =>
  isOpenTrip(trip) && !drivers.some(({ id }) => id === trip.driverId);
