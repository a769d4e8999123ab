import { FINANCIAL_JOURNAL_SCHEMA, OPERATION_JOURNAL_SCHEMA } from "../../requests/sql-journals";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { FIELD_DEVICE_SCHEMA, FIELD_DISPATCH_SCHEMA, FIELD_DRAFT_SCHEMA } from "../device-store/schema";
import { initializeSchema } from "../device-store/schema-version";

/** No version of a preview build's database is this high: neither build takes up the other's. */
export const CONNECTED_FIELD_SCHEMA_VERSION = 100;

/** The phone's own tables alone: the company's server is elsewhere. Phones hold them, so they never change. */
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

/** Phones hold it under these names: another name would lose them what is in it. */
export const CONNECTED_FIELD_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-field-connected.db",
  key: "pantrova.field-connected.key.v1",
  label: "Connected field workspace",
  initialize: initializeConnectedFieldSchema,
});
