import { downloadFromTrip, type FieldDownload } from "../../src/field-protocol/download";
import type { FieldQueueRecord } from "../../src/field-protocol/queue";
import { CONNECTED_FIELD_DATABASE } from "../../src/field/connected-store/schema";
import { createDeviceStore } from "../../src/field/device-store/create-device-store";
import { addDownload } from "../../src/field/device-store/download-rows";
import { addReport, type ForgetPhotos } from "../../src/field/device-store/queue-rows";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import { digest } from "../records/field";
import { at, driver } from "../records/money";
import { assignedTrip } from "../records/trips";
import { createMemoryStorage } from "./storage";

/** A connected build's field database on the real engine, and the phone's store over it, as one run of the app opens them. */
export function openFieldPhone(storage = createMemoryStorage(), forgetPhotos?: ForgetPhotos) {
  const { open, transaction } = createEncryptedDatabase(CONNECTED_FIELD_DATABASE, storage);
  const store = createDeviceStore(open, transaction, digest, forgetPhotos);

  /** Puts years of work on the phone at once. */
  const gather = (downloads: readonly FieldDownload[], reports: readonly FieldQueueRecord[] = []) =>
    transaction(async (connection) => {
      for (const download of downloads) await addDownload(connection, download, digest);
      for (const report of reports) await addReport(connection, report, digest);
    });

  return { storage, open, transaction, store, gather };
}

/** The n-th download of a driver: by default each of a trip of its own. */
export function downloaded(n: number, tripId = `trip-${n}`, assignmentVersion = 1): FieldDownload {
  return downloadFromTrip(
    assignedTrip({ id: tripId }),
    driver,
    `receipt-${n}`,
    at(n),
    assignmentVersion,
    null,
  );
}
