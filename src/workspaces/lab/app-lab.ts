import { crypto } from "../../platform/crypto";
import * as appLab from "../../storage/lab-database";
import { createDispatchRuntime, createLabTrips, type DispatchRuntime } from "./lab-trips";

/** The lab's trips in this app's own database, which is opened when they are first read or saved. */
export const openLabTrips = () => createLabTrips(appLab, crypto.randomUuid);

let runtime: DispatchRuntime | undefined;

/** One for the whole run of the app: a save that a screen began goes on after it. */
export const dispatchRuntime = (): DispatchRuntime => (runtime ??= createDispatchRuntime(openLabTrips()));
