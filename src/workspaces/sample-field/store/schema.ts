import { FIELD_SERVER_SCHEMA } from "../../../field-server/store/schema";
import {
  FIELD_DEVICE_SCHEMA,
  FIELD_DISPATCH_SCHEMA,
  FIELD_DRAFT_SCHEMA,
} from "../../../field/device-store/schema";
import { initializeSchema } from "../../../field/device-store/schema-version";
import { FINANCIAL_JOURNAL_SCHEMA, OPERATION_JOURNAL_SCHEMA } from "../../../requests/sql-journals";
import type { EncryptedDatabaseConfiguration } from "../../../storage/encrypted-database";

/** What each version added. Phones hold databases of every version: a step never changes. */
export const FIELD_SCHEMA_STEPS: readonly string[] = [
  FIELD_SERVER_SCHEMA.state + FIELD_DEVICE_SCHEMA,
  FIELD_DRAFT_SCHEMA,
  FIELD_SERVER_SCHEMA.financial + OPERATION_JOURNAL_SCHEMA,
  FINANCIAL_JOURNAL_SCHEMA,
  FIELD_SERVER_SCHEMA.setup + FIELD_DISPATCH_SCHEMA,
];

/** Brings the database of a preview build's field work to its newest version. */
export const initializeFieldSchema = initializeSchema({
  version: FIELD_SCHEMA_STEPS.length,
  since: (version) => FIELD_SCHEMA_STEPS.slice(version).join("\n"),
});

/** Phones hold it under these names: another name would lose them what is in it. */
export const FIELD_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-field-workspace.db",
  key: "wzsyusly.rbshv-bwqjugwzb.mpq.a2",
  label: "Field workspace",
  initialize: initializeFieldSchema,
});
