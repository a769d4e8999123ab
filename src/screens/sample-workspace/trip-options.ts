import { recordOptions } from "../../ui/kit/choices/options";
import { collectionTrips } from "../../workspaces/sample-money/fixtures";

/** The sample trips as people choose among them, such as "LAB-001 · Sample Builders". */
export const tripOptions = recordOptions(collectionTrips);
