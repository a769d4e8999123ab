import { openLabTrips } from "../../../workspaces/lab/app-lab";
import { createSampleTripWorkspace, type SampleTripWorkspace } from "./sample-trip-workspace";

/** Opens a workspace for one screen. All of them have the same trips, and each can settle a save that another began. */
export const openSampleTripWorkspace = (): SampleTripWorkspace => createSampleTripWorkspace(openLabTrips());
