/*
 * Ties the trip client and the trip workflow to one save scope. The origin is checked before
 * anything is built from it, because its host name becomes the audience of that scope.
 */
import { createSaveBinding, type SaveBindingOptions } from "../kept-saves/save-binding";
import { createTripHttpClient, isTripsOrigin } from "./client";
import { tripScope, type TripJournal } from "./journal";
import { createTripWorkflow } from "./workflow";

export type SessionTripBinding = Omit<ReturnType<typeof createSessionTripBinding>, "access">;

/** The company's trips, as an owner or office member plans them under one sign-in. */
export function createSessionTripBinding(options: SaveBindingOptions<TripJournal>) {
  if (!isTripsOrigin(options.origin)) throw new Error("Invalid origin");
  // The audience stands after the spread, so one among the options cannot replace the host name.
  const scope = tripScope({ ...options, audience: new URL(options.origin).hostname });
  return createSaveBinding(scope, options, {
    createClient: createTripHttpClient,
    createWorkflow: createTripWorkflow,
  });
}
