/*
 * Holds the trip and the typed reason of the cancellation form. Text is taken only while the
 * reader is usable, and saving passes the trip's id, version and reason to the controller.
 */
import { createObservable } from "../../../basics/observable";
import type { TripListRecord } from "../../../trips/list";
import { LONGEST_REASON } from "../../../trips/rules";
import { isUsable, whenFormEnds, type TripFormOptions } from "./trip-reader";

export interface TripCancellationSnapshot {
  /** Null while the form is closed. */
  readonly trip: TripListRecord | null;
  readonly reason: string;
  readonly error: string;
}

export type TripCancellation = ReturnType<typeof createTripCancellation>;

const CLOSED: TripCancellationSnapshot = { trip: null, reason: "", error: "" };

/** The form that cancels one listed trip. */
export function createTripCancellation({ reader, controller, newId }: TripFormOptions) {
  const state = createObservable(CLOSED);
  const close = () => state.set(CLOSED);
  whenFormEnds(reader, close);

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    begin: (trip: TripListRecord) => state.set({ ...CLOSED, trip }),
    setReason(reason: string) {
      const { trip } = state.get();
      // A text over the limit is dropped whole and the earlier reason stays. Starting from CLOSED
      // clears an old error as soon as typing goes on.
      if (trip && isUsable(reader) && reason.length <= LONGEST_REASON) state.set({ ...CLOSED, trip, reason });
    },
    close() {
      if (isUsable(reader)) close();
    },
    async save() {
      const { trip, reason } = state.get();
      if (!trip || !isUsable(reader)) return;
      // Trimming serves this test only: three spaces count as empty, but " Flooded" is sent with
      // its space.
      if (reason.trim() === "") {
        state.set({ trip, reason, error: "Enter a cancellation reason using 1–500 characters." });
        return;
      }
      const { id: tripId, version: expectedVersion } = trip;
      // Each save that gets this far carries a new request id.
      await controller.save({
        action: "cancel",
        command: { requestId: newId(), tripId, expectedVersion, reason },
      });
    },
  };
}
