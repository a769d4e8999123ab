import { withTrip, type FieldState } from "../../src/field-protocol/state";
import { assign, cancel, draft } from "../../src/trips/rules";
import type { Trip } from "../../src/trips/trip";
import { driver, office } from "../records/money";
import { draftInput } from "../records/trips";

/** What an office does with its trips while their drivers are on the road. */
export type OfficeChange = (state: FieldState) => Partial<FieldState>;

const asDriver = (userId: string) => ({ ...driver, userId, active: true as const, role: "driver" as const });

const planned = (state: FieldState, tripId: string): Trip => state.trips.find(({ id }) => id === tripId)!;

export const planTrip =
  (id: string, userId = driver.userId): OfficeChange =>
  (state) => ({
    trips: [...state.trips, assign(draft(office, draftInput({ id })), office, 1, asDriver(userId))],
    assignments: [...state.assignments, { tripId: id, version: 1 }],
  });

export const cancelTrip =
  (id: string): OfficeChange =>
  (state) => ({
    trips: withTrip(state, cancel(planned(state, id), office, planned(state, id).version, "Rain")),
  });

export const giveTrip =
  (id: string, userId: string): OfficeChange =>
  (state) => ({
    trips: withTrip(state, assign(planned(state, id), office, planned(state, id).version, asDriver(userId))),
    assignments: state.assignments.map((one) =>
      one.tripId === id ? { tripId: id, version: one.version + 1 } : one,
    ),
  });

export const moveTrip =
  (id: string, workDate: string): OfficeChange =>
  ({ schedules = [] }) => {
    const version = 1 + (schedules.find(({ tripId }) => tripId === id)?.version ?? 0);
    return {
      schedules: [...schedules.filter(({ tripId }) => tripId !== id), { tripId: id, workDate, version }],
    };
  };
