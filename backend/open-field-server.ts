import { randomUUID } from "node:crypto";
import {
  createHostedFieldServer,
  type HostedServerOptions,
} from "../src/field-server/hosted/hosted-field-server";
import { createStorageEvidence } from "../src/field-server/hosted/storage-evidence";
import type { PostgresDatabase } from "./postgres";
import { digestOf } from "./secrets";

export interface FieldServerOptions extends Pick<HostedServerOptions, "provider" | "fetch" | "now"> {
  database: Pick<PostgresDatabase, "begin">;
}

/** The companies' field server over its database, beside the hosted project that has all else. */
export function openFieldServer({ database, provider, fetch, now }: FieldServerOptions) {
  return createHostedFieldServer({
    begin: database.begin,
    provider,
    fetch,
    now,
    digest: async (text) => digestOf(text),
    newId: randomUUID,
    storage: createStorageEvidence({ ...provider, fetch }),
  });
}
