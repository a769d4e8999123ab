import { unplannedRest } from "../../../trips/other-quantity";
import { isOpenTrip } from "../../../trips/rules";
import type { TripState } from "../../../trips/trip";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { stateOnScreen } from "../../../ui/kit/trip-words";
import { WORK_GROUPS, workGroup, type WorkGroup } from "../../../ui/kit/work-dates";
import type { TodayTrip } from "./company-today";

/** The states that the filters offer, in the order of a trip's life. */
export const TRIP_STATES = [
  "draft",
  "assigned",
  "reported",
  "confirmed",
  "failed",
  "cancelled",
] as const satisfies readonly TripState[];

export interface CompanyTripFilter {
  /** What the user looks for, as it was typed. */
  query: string;
  state: TripState | "all";
  group: WorkGroup | "all";
}

export const EVERY_TRIP: CompanyTripFilter = { query: "", state: "all", group: "all" };

/**
 * The trips that pass the filter, first those of which something is still to be delivered, and how many there are of
 * each kind, whatever the filter says.
 */
export function companyTrips(trips: readonly TodayTrip[], filter: CompanyTripFilter, today: string) {
  const wanted = filter.query.trim().toLowerCase();
  const groupOf = (trip: TodayTrip) => workGroup(trip.workDate, isOpenTrip(trip), today);
  // The short number of a trip is the end of its id.
  const isFound = ({ customer, site, truck, driver, id }: TodayTrip) =>
    [customer.label, site.label, truck.label, driver, id].some((text) => text.toLowerCase().includes(wanted));
  return {
    rows: openFirst(trips, (trip) => isOpenTrip(trip) || unplannedRest(trip) !== "").filter(
      (trip) =>
        (filter.state === "all" || stateOnScreen(trip) === filter.state) &&
        (filter.group === "all" || groupOf(trip) === filter.group) &&
        isFound(trip),
    ),
    states: countsOf(TRIP_STATES, trips.map(stateOnScreen)),
    groups: countsOf(WORK_GROUPS, trips.map(groupOf)),
    total: trips.length,
  };
}

function countsOf<Kind extends string>(kinds: readonly Kind[], found: readonly Kind[]): Record<Kind, number> {
  const counts = Object.fromEntries(kinds.map((kind) => [kind, 0])) as Record<Kind, number>;
  for (const kind of found) counts[kind] += 1;
  return counts;
}
