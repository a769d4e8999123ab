import type { Digest } from "../../field-protocol/checks";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { DeviceStore } from "../device-store-port";
import { createFieldJournals } from "../journals/money-journals";
import { fieldPendingWork, requireFieldWorkAdmission } from "../journals/work-admission";
import { createDeviceDatabase, initializeDevice, requireReady } from "./device-database";
import { createDispatchOriginals } from "./dispatch-originals";
import { createDownloads } from "./downloads";
import { createDraftCheckpoints } from "./draft-checkpoints";
import { createDriverRecords } from "./driver-records";
import { createGrants } from "./grants";
import { countUnsent, createQueueRows, type ForgetPhotos } from "./queue-rows";
import { createReviews } from "./reviews";
import { createSeedChecks } from "./seed-checks";

/**
 * The phone's store over a field database, which has the tables of `./schema` and of both journals. A report's
 * photos are deleted with it only if the server has its own copies: a server on this device reads the same
 * files.
 */
export function createDeviceStore(
  open: EncryptedDatabase["open"],
  transaction: EncryptedDatabase["transaction"],
  digest: Digest,
  forgetPhotos?: ForgetPhotos,
): DeviceStore {
  const database = createDeviceDatabase(open, transaction);
  const records = createDriverRecords(digest);
  const journals = createFieldJournals(transaction, digest);
  return {
    queue: createQueueRows(database, records, digest, forgetPhotos),
    countUnsent: (userId) => database.read((connection) => countUnsent(connection, records, userId)),
    drafts: createDraftCheckpoints(open, transaction, digest, requireReady),
    journal: journals.operation,
    billingJournal: journals.billing,
    initialize: () => transaction(initializeDevice),
    seed: createSeedChecks(open),
    pending: (owner, check) =>
      database.read((connection) => fieldPendingWork(connection, owner, digest), check),
    admit: (owner, work, check) =>
      database.read((connection) => requireFieldWorkAdmission(connection, owner, digest, work), check),
    ...createDownloads(database, records, digest),
    ...createGrants(database),
    ...createReviews(database, digest),
    dispatch: createDispatchOriginals(database, digest),
  };
}
