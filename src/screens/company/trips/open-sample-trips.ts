import { openLabTrips } from "../../../workspaces/lab/app-lab";
import { createSampleTripWorkspace, type SampleTripWorkspace } from "./sample-trip-workspace";

/** A new one for each screen, over the same trips: a save that one of them began is settled by any other. */
export const openSampleTripWorkspace = (): SampleTripWorkspace => createSampleTripWorkspace(openLabTrips());
