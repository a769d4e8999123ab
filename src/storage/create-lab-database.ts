import type { SqlConnection } from "../platform/ports";
import {
  closeQuietly,
  connect,
  isKey,
  keyPragma,
  newKey,
  openOnce,
  orClose,
  transactAndClose,
  type StoragePorts,
} from "./keyed-connection";

const FILE = { name: "pantrova-lab.db", keyItem: "pantrova.lab.database-key.v1" };

/** A delivery report saved in the lab, as its table holds it. */
export interface LabReportRow {
  id: string;
  /** The sample assignment that the report is about. Each has one report at most. */
  trip_id: string;
  /** JSON text. */
  payload: string;
  /** The payload's SHA-256, in lower-case hexadecimal. */
  payload_hash: string;
  photo_uri: string;
  /** ISO 8601, in UTC. */
  created_at: string;
  /** The lab never uploads. */
  status: "local_only";
}

export interface LabDatabase {
  /** Opens the database: see `openOnce`. */
  database(): Promise<{ db: SqlConnection; cipher: string }>;
  insertReport(row: LabReportRow): Promise<void>;
  /** Newest first. */
  listReports(): Promise<LabReportRow[]>;
  /** Runs the work in one immediate transaction on a connection of its own. */
  withEncryptedTransaction<Result>(work: (connection: SqlConnection) => Promise<Result>): Promise<Result>;
  wrongKeyIsRejected(): Promise<boolean>;
}

/**
 * The lab's own encrypted database. It differs from the others in two ways: a key without a file is accepted,
 * and a write on the long-lived connection fails at once while a transaction runs.
 */
export function createLabDatabase(ports: StoragePorts): LabDatabase {
  const { files, secureStore, crypto } = ports;
  const keptKey = () => secureStore.get(FILE.keyItem, "irreplaceable");

  const database = openOnce(ports, FILE.name, async () => {
    const key = (await keptKey()) ?? (await makeFirstKey());
    if (!isKey(key)) throw new Error("The local database key is invalid. Preserve this installation.");

    const db = await files.open(FILE.name);
    return orClose(db, async () => {
      await db.exec(keyPragma(key));
      const cipher = await db.cipherVersion();
      if (!cipher) {
        throw new Error("Encrypted storage is unavailable in this build. No reports can be saved.");
      }
      // Another window of a browser may be writing. Only the opening waits for it, no later write does.
      await db.exec("PRAGMA busy_timeout = 5000; PRAGMA journal_mode = DELETE; PRAGMA synchronous = FULL;");
      await migrate(db);
      await db.exec("PRAGMA busy_timeout = 0;");
      return { db, cipher };
    });
  });

  async function makeFirstKey() {
    if (await files.exists(FILE.name)) {
      throw new Error(
        "The local database key is unavailable. Keep this installation; do not clear data or reinstall.",
      );
    }
    const key = newKey(crypto);
    await secureStore.set(FILE.keyItem, key, "irreplaceable");
    return key;
  }

  return {
    database,

    async insertReport(row) {
      const { db } = await database();
      await db.execute(
        "INSERT INTO reports (id, trip_id, payload, payload_hash, photo_uri, created_at, status) VALUES (?, ?, ?, ?, ?, ?, ?)",
        [row.id, row.trip_id, row.payload, row.payload_hash, row.photo_uri, row.created_at, row.status],
      );
    },

    async listReports() {
      const { db } = await database();
      return db.queryAll<LabReportRow>("SELECT * FROM reports ORDER BY created_at DESC");
    },

    async withEncryptedTransaction(work) {
      await database();
      const refusal = "Encrypted transaction key unavailable. Preserve this installation.";
      return transactAndClose(await connect(FILE.name, await keptKey(), refusal, files), work);
    },

    async wrongKeyIsRejected() {
      await database();
      const connection = await files.open(FILE.name);
      try {
        await connection.exec(keyPragma("0123456789abcdef".repeat(4)));
        await connection.queryFirst("SELECT count(*) FROM reports");
        return false;
      } catch (failure) {
        if (/not a database|encrypted|SQLITE_NOTADB/i.test(String(failure))) return true;
        throw failure;
      } finally {
        await closeQuietly(connection);
      }
    },
  };
}

/** One step for each version, in order. A step that has been released is never changed. */
const STEPS = [
  `CREATE TABLE reports (
    id TEXT PRIMARY KEY NOT NULL,
    trip_id TEXT NOT NULL UNIQUE,
    payload TEXT NOT NULL,
    payload_hash TEXT NOT NULL,
    photo_uri TEXT NOT NULL,
    created_at TEXT NOT NULL
  );`,
  "ALTER TABLE reports ADD COLUMN status TEXT NOT NULL DEFAULT 'local_only' CHECK (status = 'local_only');",
  `CREATE TABLE catalogue_journals (
    scope_key TEXT PRIMARY KEY NOT NULL, revision INTEGER NOT NULL, payload TEXT NOT NULL
  );
  CREATE TABLE catalogue_samples (
    scope_key TEXT NOT NULL, id TEXT NOT NULL, payload TEXT NOT NULL, PRIMARY KEY(scope_key,id)
  );
  CREATE TABLE catalogue_sample_receipts (
    scope_key TEXT NOT NULL, request_id TEXT NOT NULL, payload TEXT NOT NULL, PRIMARY KEY(scope_key,request_id)
  );`,
  `CREATE TABLE trip_journals (
    scope_key TEXT PRIMARY KEY NOT NULL, revision INTEGER NOT NULL, payload TEXT NOT NULL
  );
  CREATE TABLE trip_samples (
    scope_key TEXT NOT NULL, id TEXT NOT NULL, payload TEXT NOT NULL, PRIMARY KEY(scope_key,id)
  );
  CREATE TABLE trip_sample_receipts (
    scope_key TEXT NOT NULL, request_id TEXT NOT NULL, payload TEXT NOT NULL, PRIMARY KEY(scope_key,request_id)
  );`,
  `CREATE TABLE expense_samples (
    scope_key TEXT PRIMARY KEY NOT NULL, revision INTEGER NOT NULL, payload TEXT NOT NULL, pending TEXT
  );`,
];

export const SCHEMA_VERSION = STEPS.length;

/** Brings a keyed connection's database to the newest version, or leaves it as it was. */
export async function migrate(connection: SqlConnection): Promise<void> {
  const row = await connection.queryFirst<{ user_version: number }>("PRAGMA user_version");
  const version = row?.user_version ?? Infinity;
  if (version > SCHEMA_VERSION) {
    throw new Error("Unsupported local database version. Preserve this installation.");
  }
  await connection.exec("BEGIN IMMEDIATE");
  try {
    for (const step of STEPS.slice(version)) await connection.exec(step);
    await connection.exec(`PRAGMA user_version = ${SCHEMA_VERSION}; COMMIT;`);
  } catch (failure) {
    await connection.exec("ROLLBACK");
    throw failure;
  }
}
