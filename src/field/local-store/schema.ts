import { ensure } from "../../field-protocol/field-error";
import { FIELD_SERVER_SCHEMA } from "../../field-server/schema";
import type { SqlConnection } from "../../platform/ports";
import { FINANCIAL_JOURNAL_SCHEMA, OPERATION_JOURNAL_SCHEMA } from "../../requests/sql-journals";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { FIELD_DEVICE_SCHEMA, FIELD_DISPATCH_SCHEMA, FIELD_DRAFT_SCHEMA } from "../device-store/schema";

/** What each version added. Phones hold databases of every version: a step never changes. */
export const FIELD_SCHEMA_STEPS: readonly string[] = [
  FIELD_SERVER_SCHEMA.state + FIELD_DEVICE_SCHEMA,
  FIELD_DRAFT_SCHEMA,
  FIELD_SERVER_SCHEMA.financial + OPERATION_JOURNAL_SCHEMA,
  FINANCIAL_JOURNAL_SCHEMA,
  FIELD_SERVER_SCHEMA.setup + FIELD_DISPATCH_SCHEMA,
];

/** Brings the database of a preview build's field work to its newest version. */
export async function initializeFieldSchema(database: SqlConnection, isNew: boolean): Promise<void> {
  const row = await database.queryFirst<{ user_version: number }>("PRAGMA user_version");
  const version = row?.user_version ?? -1;
  if (version === FIELD_SCHEMA_STEPS.length) return;
  ensure(version < FIELD_SCHEMA_STEPS.length && (version > 0 || (version === 0 && isNew)), "unavailable");
  await database.exec("BEGIN IMMEDIATE");
  try {
    const missing = FIELD_SCHEMA_STEPS.slice(version).join("\n");
    await database.exec(`${missing} PRAGMA user_version=${FIELD_SCHEMA_STEPS.length}; COMMIT;`);
  } catch (failure) {
    // The engine may have rolled back by itself. The first failure is the one that says why.
    await database.exec("ROLLBACK").catch(() => {});
    throw failure;
  }
}

/** Phones hold it under these names: another name would lose them what is in it. */
export const FIELD_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-field-workspace.db",
  key: "wzsyusly.rbshv-bwqjugwzb.mpq.a2",
  label: "Field workspace",
  initialize: initializeFieldSchema,
});
