import { createLabDatabase } from "./create-lab-database";
import { deviceStorage } from "./device-storage";

export { migrate, SCHEMA_VERSION, type LabReportRow } from "./create-lab-database";

/** The app's own lab database. Nothing is opened before its first use. */
export const { database, insertReport, listReports, withEncryptedTransaction, wrongKeyIsRejected } =
  createLabDatabase(deviceStorage);
