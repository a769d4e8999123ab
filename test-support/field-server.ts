import { ensure } from "../src/field-protocol/field-error";
import type { FieldLimits } from "../src/field-protocol/limits";
import type { FieldState } from "../src/field-protocol/state";
import type { FieldStoreHooks } from "../src/field-server/ports";
import { FIELD_EVIDENCE_SCHEMA, FIELD_SERVER_SCHEMA } from "../src/field-server/schema";
import { createServerStore } from "../src/field-server/server-store";
import type { SqlRow, SqlValue } from "../src/platform/ports";
import { createEncryptedDatabase } from "../src/storage/encrypted-database";
import { digest, fieldState } from "./field";
import { at, driver, office, owner } from "./money";
import { createMemoryStorage } from "./storage";

export type FieldDatabase = ReturnType<typeof createFieldDatabase>;

/** The field server's tables in the phone's engine, with those of hosted photos. */
export function createFieldDatabase() {
  const schema = [...Object.values(FIELD_SERVER_SCHEMA), FIELD_EVIDENCE_SCHEMA].join("");
  const { transaction } = createEncryptedDatabase(
    {
      name: "field.db",
      key: "field.key",
      label: "Field workspace",
      async initialize(connection, isNew) {
        if (isNew) await connection.exec(`BEGIN IMMEDIATE; ${schema} COMMIT;`);
      },
    },
    createMemoryStorage(),
  );
  return {
    transaction,
    /** Runs a statement behind the store's back. */
    execute: (statement: string, parameters?: readonly SqlValue[]) =>
      transaction((tx) => tx.execute(statement, parameters)),
    /** All that is stored, table by table. */
    rows: () =>
      transaction(async (tx) => {
        const stored: Record<string, SqlRow[]> = {};
        const tables = await tx.queryAll<{ name: string }>(
          "SELECT name FROM sqlite_master WHERE type='table'",
        );
        for (const { name } of tables) {
          stored[name] = await tx.queryAll(`SELECT * FROM ${name} ORDER BY rowid`);
        }
        return stored;
      }),
  };
}

/** A company's store after its first start, and the server over it for its driver, office user and owner. */
export async function createFieldStore({
  state = fieldState(),
  database = createFieldDatabase(),
  hooks,
  limits,
}: {
  state?: FieldState;
  database?: FieldDatabase;
  hooks?: FieldStoreHooks;
  limits?: FieldLimits;
} = {}) {
  const store = createServerStore(database.transaction, digest, hooks, limits);
  await store.initialize([state]);
  await store.financial.initialize([state.companyId]);
  const members = new Map([driver, office, owner].map((member) => [member.userId, member]));
  let seconds = 0;
  const server = store.server(
    (token) => {
      const member = members.get(token);
      ensure(member, "forbidden");
      return member;
    },
    () => at((seconds += 1)),
  );
  return { database, store, server, members };
}
