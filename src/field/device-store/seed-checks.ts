/*
 * Holds the conditions for putting first records into a database: its tables exist, they are
 * empty, and no dispatch of the company is kept. Each check returns nothing when it holds and
 * fails with "unavailable" otherwise. The first opens the database itself, while the others run on
 * the caller's connection.
 */
import { ensure } from "../../field-protocol/field-error";
import type { SqlConnection } from "../../platform/ports";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { SeedChecks } from "../device-store-port";

const DEVICE_TABLES = [
  "field_downloads",
  "field_queue",
  "field_grants",
  "field_review_originals",
  "field_review_completed",
  "field_capture_drafts",
];

/** Makes sure that a new server's first records never stand beside what a phone has gathered under an earlier one. */
export function createSeedChecks(open: EncryptedDatabase["open"]): SeedChecks {
  return {
    async tables() {
      const connection = await open();
      // One placeholder is made for each name, and a table name occurs once in the schema, so
      // equal counts mean that none is missing.
      const found = await connection.queryAll(
        `SELECT name FROM sqlite_master WHERE type = 'table' AND name IN (${DEVICE_TABLES.map(() => "?").join()})`,
        DEVICE_TABLES,
      );
      ensure(found.length === DEVICE_TABLES.length, "unavailable");
    },
    empty: (connection) => requireEmpty(connection, DEVICE_TABLES),
    async company(connection, companyId) {
      const original = await connection.queryFirst(
        "SELECT user_id FROM field_dispatch_originals WHERE company_id = ?",
        [companyId],
      );
      // A dispatch original of another company does not count here.
      ensure(original === null, "unavailable");
    },
    journals: (connection) =>
      requireEmpty(connection, ["operation_client_journals", "financial_client_journals"]),
  };
}

async function requireEmpty(connection: SqlConnection, tables: readonly string[]): Promise<void> {
  for (const table of tables) {
    // One row is enough to fail. SQL can't bind a table name as a parameter, so it stands in the
    // text; the names come from the lists above.
    ensure((await connection.queryFirst(`SELECT 1 FROM ${table}`)) === null, "unavailable");
  }
}
