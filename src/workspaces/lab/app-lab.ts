import { crypto } from "../../platform/crypto";
import { files } from "../../platform/files";
import * as appLab from "../../storage/lab-database";
import { createDispatchRuntime, createLabTrips, type DispatchRuntime } from "./lab-trips";
import { createReportSaver } from "./report-saver";
import { createCatalogueRuntime, type CatalogueRuntime } from "./sample-catalogue";

/** The database that keeps the saves of a company's office until their outcome is known. It is the lab's. */
export const savesConnection = async () => (await appLab.database()).db;

/** The lab's trips in this app's own database, which is opened when they are first read or saved. */
export const openLabTrips = () => createLabTrips(appLab, crypto.randomUuid);

let runtime: DispatchRuntime | undefined;

/** One for the whole run of the app: a save that a screen began goes on after it. */
export const dispatchRuntime = (): DispatchRuntime => (runtime ??= createDispatchRuntime(openLabTrips()));

let catalogue: CatalogueRuntime | undefined;

/** One for the whole run of the app, like that of the trips. */
export const catalogueRuntime = (): CatalogueRuntime =>
  (catalogue ??= createCatalogueRuntime(appLab, crypto.randomUuid));

export const saveLabReport = createReportSaver({ files, crypto }, appLab.insertReport);
