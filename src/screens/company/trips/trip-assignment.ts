/*
 * Holds the state of the form that gives a trip to a driver. Opening it reads the drivers; saving
 * reads them once more and sends the assignment only if the chosen one is still there. Each read
 * takes a new generation, and an answer that returns after a newer read or a close is dropped.
 */
import { createGeneration } from "../../../basics/generation";
import { createObservable } from "../../../basics/observable";
import type { TripListRecord } from "../../../trips/list";
import type { DriverEntry } from "./driver-directory";
import { isUsable, whenFormEnds, type TripFormOptions } from "./trip-reader";

export interface TripAssignmentSnapshot {
  /** Null while the form is closed. */
  readonly trip: TripListRecord | null;
  readonly drivers: readonly DriverEntry[];
  /** The id of the chosen driver. */
  readonly selected: string | null;
  /** The drivers are being read, to choose from. */
  readonly loading: boolean;
  /** They are being read once more, before the choice is saved. */
  readonly checking: boolean;
  readonly error: string;
}

export interface TripAssignmentOptions extends TripFormOptions {
  /** Who can take a trip now. */
  readDrivers(): Promise<readonly DriverEntry[]>;
}

export type TripAssignment = ReturnType<typeof createTripAssignment>;

const CLOSED: TripAssignmentSnapshot = {
  trip: null,
  drivers: [],
  selected: null,
  loading: false,
  checking: false,
  error: "",
};

/** The form that gives one listed trip to a driver. */
export function createTripAssignment(options: TripAssignmentOptions) {
  const { reader, controller, newId, readDrivers } = options;
  const state = createObservable(CLOSED);
  const asked = createGeneration();

  const change = (changes: Partial<TripAssignmentSnapshot>) => state.set({ ...state.get(), ...changes });
  // The new generation makes a running read stale, so its late answer can't fill a closed form.
  function close() {
    asked.next();
    state.set(CLOSED);
  }
  whenFormEnds(reader, close);

  // Reloading, choosing and saving all pass through this, so they can't overlap with a read.
  function isIdle() {
    const { trip, loading, checking } = state.get();
    return trip !== null && !loading && !checking && isUsable(reader);
  }

  async function reload() {
    if (!isIdle()) return;
    const isCurrent = asked.next();
    change({ loading: true, drivers: [], selected: null, error: "" });
    // A failed read becomes null, which sets the error. An empty list is a good answer and sets
    // none.
    const drivers = await readDrivers().catch(() => null);
    if (!isCurrent()) return;
    const error = drivers ? "" : "Unable to load active drivers. Try reading the list again.";
    change({ loading: false, drivers: drivers ?? [], error });
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    async begin(trip: TripListRecord) {
      // Starting from CLOSED also clears a loading flag left by another trip, which would
      // otherwise make reload return at once.
      state.set({ ...CLOSED, trip });
      await reload();
    },
    reload,
    choose(driverId: string) {
      if (isIdle() && state.get().drivers.some(({ id }) => id === driverId))
        change({ selected: driverId, error: "" });
    },
    close() {
      // A person can't close the form during the check before a save; the inner close, run when
      // the form ends, has no such limit.
      if (isUsable(reader) && !state.get().checking) close();
    },
    async save() {
      const { trip, selected } = state.get();
      if (!trip || !isIdle()) return;
      if (selected === null) {
        change({ error: "Choose an active driver before confirming." });
        return;
      }
      const isCurrent = asked.next();
      change({ checking: true, error: "" });
      // The request id is made inside the check, so a failure there is reported like a failed
      // read, before anything is submitted.
      const check = async () => ({ drivers: await readDrivers(), requestId: newId() });
      const checked = await check().catch(() => null);
      if (!isCurrent()) return;
      if (!checked) {
        const error = "Unable to verify this driver. No assignment was submitted. Try again.";
        change({ checking: false, error });
      } else if (!checked.drivers.some(({ id }) => id === selected)) {
        const error = "This driver is no longer available. Choose an active driver.";
        // The fresh list replaces the old one and the choice is cleared, so the next save needs a
        // new choice.
        change({ checking: false, drivers: checked.drivers, selected: null, error });
      } else {
        // The version is the one listed when the form opened, so it tells which state of the trip
        // the driver was chosen for.
        const { id: tripId, version: expectedVersion } = trip;
        await controller.save({
          action: "assign",
          command: { requestId: checked.requestId, tripId, expectedVersion, driverId: selected },
        });
        // If the form was closed during the save, this change would write into the closed state.
        if (isCurrent()) change({ checking: false });
      }
    },
  };
}
