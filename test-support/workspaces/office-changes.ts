/*
 * Builds changes to a company's trips, assignments and schedules as functions of the field state.
 * A change returns only the fields it replaces, as new arrays, and the caller merges them into the
 * state. The trip rules make the new trips, while the versions of assignments and schedules are
 * counted here.
 */
import { withTrip, type FieldState } from "../../src/field-protocol/state";
import { assign, cancel, draft } from "../../src/trips/rules";
import type { Trip } from "../../src/trips/trip";
import type { Random } from "../random";
import { actor } from "../records/money";
import { draftInput } from "../records/trips";

/** What an office does with its trips while their drivers are on the road. */
export type OfficeChange = (state: FieldState) => Partial<FieldState>;

const officeOf = ({ companyId }: FieldState) => actor("office", { companyId });
const driverOf = ({ companyId }: FieldState, userId: string) =>
  ({ companyId, userId, active: true, role: "driver" }) as const;
/**
 * The id must belong to a trip of this state; the assertion hides a missing one from the type
 * checker.
 */
const tripOf = ({ trips }: FieldState, tripId: string): Trip => trips.find(({ id }) => id === tripId)!;

export const planTrip =
  (id: string, userId: string): OfficeChange =>
  (state) => {
    const { companyId } = state;
    const { customer, site, truck, lines } = draftInput();
    // The sample customer, site, truck and materials are moved to the state's company, so that
    // they match the office and the driver.
    const planned = draft(officeOf(state), {
      id,
      customer: { ...customer, companyId },
      site: { ...site, companyId },
      truck: { ...truck, companyId },
      lines: lines.map((line) => ({ ...line, material: { ...line.material, companyId } })),
    });
    return {
      trips: [...state.trips, assign(planned, officeOf(state), 1, driverOf(state, userId))],
      assignments: [...state.assignments, { tripId: id, version: 1 }],
    };
  };

export const cancelTrip =
  (id: string): OfficeChange =>
  (state) => {
    const trip = tripOf(state, id);
    return { trips: withTrip(state, cancel(trip, officeOf(state), trip.version, "Rain")) };
  };

/**
 * Two versions are at work: the rule gets the trip's own, while the assignment's goes up by one,
 * from 1 to 2 at the first handover.
 */
export const giveTrip =
  (id: string, userId: string): OfficeChange =>
  (state) => {
    const trip = tripOf(state, id);
    return {
      trips: withTrip(state, assign(trip, officeOf(state), trip.version, driverOf(state, userId))),
      assignments: state.assignments.map((one) =>
        one.tripId === id ? { tripId: id, version: one.version + 1 } : one,
      ),
    };
  };

export const moveTrip =
  (id: string, workDate: string): OfficeChange =>
  ({ schedules = [] }) => {
    // A trip without a schedule starts at version 1, and a second move makes it 2. The old entry
    // is filtered out below, which leaves one schedule per trip.
    const version = 1 + (schedules.find(({ tripId }) => tripId === id)?.version ?? 0);
    return {
      schedules: [...schedules.filter(({ tripId }) => tripId !== id), { tripId: id, workDate, version }],
    };
  };

/** A random change of the office's plans. */
export function someChange(random: Random, userIds: readonly string[], newId: string): OfficeChange {
  // Nothing is drawn until the change is applied, so the choice fits the trips of that moment.
  return (state) => {
    const open = state.trips.filter((trip) => trip.state === "assigned");
    const id = open.length > 0 ? random.pick(open).id : undefined;
    // Days start at 10, which spares them a leading zero.
    const changes = id
      ? [cancelTrip(id), giveTrip(id, random.pick(userIds)), moveTrip(id, `2027-03-${10 + random.below(20)}`)]
      : [];
    // Planning a trip is on offer even when no trip is assigned, so the list is never empty.
    return random.pick([planTrip(newId, random.pick(userIds)), ...changes])(state);
  };
}
