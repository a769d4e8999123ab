/*
 * Keeps a practice catalogue in the lab database and answers saves as a remote store would, lost
 * replies included. A save is turned into a write, then one transaction looks for an earlier
 * receipt, applies the catalogue's rules to the stored records, and writes the record together
 * with its receipt. The receipt lets a repeated request get its first answer again, and lets a
 * caller who got no reply find out what happened. The runtime joins this store to a journal on the
 * same database and puts the catalogue workflow in front of both.
 */
import { requireTeam } from "../../app-api/team-error";
import { UncertainCatalogueWrite } from "../../catalogue/catalogue-client";
import {
  catalogueScopeKey,
  sqlCatalogueJournal,
  type CatalogueScope,
} from "../../catalogue/catalogue-journal";
import {
  catalogueWrite,
  isSameSave,
  type CatalogueRecord,
  type CatalogueSaved,
  type CatalogueSaveRequest,
  type CatalogueStoredResult,
  type CatalogueWrite,
} from "../../catalogue/catalogue-records";
import { applyCatalogueSave } from "../../catalogue/catalogue-rules";
import { createCatalogueWorkflow, type CatalogueWorkflow } from "../../catalogue/catalogue-workflow";
import type { SqlConnection } from "../../platform/ports";
import type { LabDatabase } from "../../storage/create-lab-database";

/** The made-up office member whose catalogue the lab keeps. */
export const sampleScope: CatalogueScope = Object.freeze({
  audience: "catalogue.local-lab.v1",
  userId: "10000000-0000-4000-8000-000000000001",
  companyId: "20000000-0000-4000-8000-000000000001",
});

/** Archived records count, too, and none is ever deleted. */
export const MOST_SAMPLE_RECORDS = 50;

/** Stands in for the company's catalogue at the app API, on this phone. */
export interface SampleCatalogue {
  authorize(): Promise<void>;
  /** The next save is stored, and its reply lost. */
  loseNextResponse(): void;
  /** All records, by their id. */
  list(): Promise<CatalogueRecord[]>;
  /**
   * Looks up by request id alone and doesn't compare the contents; a save does that itself.
   */
  receipt(request: CatalogueSaveRequest): Promise<CatalogueStoredResult | null>;
  save(request: CatalogueSaveRequest): Promise<CatalogueSaved>;
}

const { userId, companyId } = sampleScope;
/**
 * Every row read or written here carries this key, so rows of another scope in the same tables
 * stay out of sight.
 */
const SCOPE_KEY = catalogueScopeKey(sampleScope);

export function createSampleCatalogue(lab: LabDatabase, newId: () => string): SampleCatalogue {
  // Held in memory for this one store: another store on the same database has its own, and a new
  // one starts unset.
  let losesNextReply = false;
  const connection = async () => (await lab.database()).db;

  return {
    authorize: async () => {},
    loseNextResponse: () => void (losesNextReply = true),
    list: async () => storedRecords(await connection()),
    receipt: async (request) => storedResult(await connection(), catalogueWrite(companyId, request)),

    async save(request) {
      const write = catalogueWrite(companyId, request);
      // The reply can be lost only after this has resolved. A refused save throws here and leaves
      // the switch set for the next one.
      const result = await lab.withEncryptedTransaction((own) => saveOnce(own, request, write, newId));
      if (losesNextReply) {
        losesNextReply = false;
        // The record and its receipt are stored by now, so the caller must ask for the receipt or
        // repeat the same request id, not send the save under a new one.
        throw new UncertainCatalogueWrite(write.request, companyId);
      }
      return result;
    },
  };
}

/**
 * Has to run inside one transaction, on that transaction's own connection: a record without its
 * receipt would be changed again when the request is repeated.
 */
async function saveOnce(
  connection: SqlConnection,
  input: CatalogueSaveRequest,
  write: CatalogueWrite,
  newId: () => string,
): Promise<CatalogueSaved> {
  const earlier = await storedResult(connection, write);
  if (earlier) {
    // Both sides go through catalogueWrite, so that they are compared in the same form. An id that
    // comes back with other contents is a conflict, not a repeat.
    requireTeam(isSameSave(catalogueWrite(companyId, earlier.input), write), "conflict");
    return earlier.result;
  }
  const records = await storedRecords(connection);
  // The rules get all records and not just the one that changes, since they also look at parents,
  // at children and at the total.
  const record = applyCatalogueSave(write, records, newId, { mostRecords: MOST_SAMPLE_RECORDS });
  // A new id adds a row, and a known one has its payload replaced, so only the latest version of a
  // record is kept.
  await connection.execute(
    `INSERT INTO catalogue_samples (scope_key, id, payload) VALUES (?, ?, ?)
      ON CONFLICT (scope_key, id) DO UPDATE SET payload = excluded.payload`,
    [SCOPE_KEY, record.id, JSON.stringify(record)],
  );
  const result = { recordId: record.id, version: record.version };
  const stored: CatalogueStoredResult = { userId, companyId, input, result };
  // A plain insert, unlike the one above: a receipt is never overwritten.
  await connection.execute(
    "INSERT INTO catalogue_sample_receipts (scope_key, request_id, payload) VALUES (?, ?, ?)",
    [SCOPE_KEY, write.request, JSON.stringify(stored)],
  );
  return result;
}

async function storedRecords(connection: SqlConnection): Promise<CatalogueRecord[]> {
  // The limit equals the most records that a save lets in, so it cuts none off.
  const rows = await connection.queryAll<{ payload: string }>(
    "SELECT payload FROM catalogue_samples WHERE scope_key = ? ORDER BY id LIMIT ?",
    [SCOPE_KEY, MOST_SAMPLE_RECORDS],
  );
  return rows.map(({ payload }) => JSON.parse(payload) as CatalogueRecord);
}

/** What was stored under the request's id; null when nothing was. */
async function storedResult(connection: SqlConnection, { request }: CatalogueWrite) {
  const row = await connection.queryFirst<{ payload: string }>(
    "SELECT payload FROM catalogue_sample_receipts WHERE scope_key = ? AND request_id = ?",
    [SCOPE_KEY, request],
  );
  return row && (JSON.parse(row.payload) as CatalogueStoredResult);
}

/** What the catalogue's practice screen works through. */
export interface CatalogueRuntime extends Pick<SampleCatalogue, "list" | "loseNextResponse"> {
  controller: CatalogueWorkflow;
  newId(): string;
}

export function createCatalogueRuntime(lab: LabDatabase, newId: () => string): CatalogueRuntime {
  const catalogue = createSampleCatalogue(lab, newId);
  const journal = sqlCatalogueJournal(async () => (await lab.database()).db, sampleScope);
  const { list, loseNextResponse } = catalogue;
  return {
    controller: createCatalogueWorkflow(sampleScope, journal, catalogue),
    list,
    loseNextResponse,
    newId,
  };
}
