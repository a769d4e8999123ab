import { FINANCIAL_JOURNAL_SCHEMA, OPERATION_JOURNAL_SCHEMA } from "../../requests/sql-journals";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { FIELD_DEVICE_SCHEMA, FIELD_DISPATCH_SCHEMA, FIELD_DRAFT_SCHEMA } from "../device-store/schema";
import { initializeSchema } from "../device-store/schema-version";

/** Higher than any version of a preview build's database, so that neither build opens the other's. */
export const CONNECTED_FIELD_SCHEMA_VERSION = 100;

/** The phone's own tables, without those of a server. Phones in use have them, so they must never change. */
export const CONNECTED_FIELD_SCHEMA = [
  FIELD_DEVICE_SCHEMA,
  FIELD_DISPATCH_SCHEMA,
  FIELD_DRAFT_SCHEMA,
  OPERATION_JOURNAL_SCHEMA,
  FINANCIAL_JOURNAL_SCHEMA,
].join("\n");

/** Makes the tables of a connected build's field work, once. There is no earlier version of them. */
export const initializeConnectedFieldSchema = initializeSchema({
  version: CONNECTED_FIELD_SCHEMA_VERSION,
  since: (version) => (version === 0 ? CONNECTED_FIELD_SCHEMA : undefined),
});

/** Phones in use have their database and its key under these names. Under other names they would not find them. */
export const CONNECTED_FIELD_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-field-connected.db",
  key: "pantrova.field-connected.key.v1",
  label: "Connected field workspace",
  initialize: initializeConnectedFieldSchema,
});
