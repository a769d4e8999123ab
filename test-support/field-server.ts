import { json } from "../src/field-protocol/checks";
import { ensure } from "../src/field-protocol/field-error";
import type { FieldLimits } from "../src/field-protocol/limits";
import type { FieldState } from "../src/field-protocol/state";
import type { FieldServerStore, FieldServiceDeps, FieldStoreHooks } from "../src/field-server/ports";
import { FIELD_EVIDENCE_SCHEMA, FIELD_SERVER_SCHEMA } from "../src/field-server/schema";
import { createServerStore } from "../src/field-server/server-store";
import type { ActorFacts } from "../src/money-book/model/snapshots";
import type { SqlRow, SqlValue } from "../src/platform/ports";
import type { CompanySessionLease } from "../src/session/company-session";
import { createEncryptedDatabase } from "../src/storage/encrypted-database";
import { digest, fieldState } from "./field";
import { at, cashDriver, driver, office, owner } from "./money";
import { createMemoryStorage } from "./storage";

export type FieldDatabase = ReturnType<typeof createFieldDatabase>;

/** The field server's tables in the phone's engine, with those of hosted photos. */
export function createFieldDatabase(storage = createMemoryStorage()) {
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
    storage,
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
  const authorize = (token: string) => {
    const member = members.get(token);
    ensure(member, "forbidden");
    return member;
  };
  const server = store.server(authorize, () => at((seconds += 1)));
  return { database, store, server, members, authorize };
}

/** A member's lease, as the company session gives it. */
export function leaseOf(
  { companyId, userId, role, aal }: ActorFacts,
  overrides: Partial<CompanySessionLease> = {},
): CompanySessionLease {
  return {
    companyId,
    userId,
    role,
    aal,
    active: true,
    online: true,
    token: userId,
    leaseId: `lease-${userId}`,
    expiresAt: Date.parse(at(3600)),
    ...overrides,
  };
}

/** What the field services are made of, and the desk they serve: who sits there, and which drivers there are. */
export function createServiceDeps({
  store,
  server,
  authorize,
}: Pick<FieldServiceDeps<FieldServerStore>, "store" | "server" | "authorize">) {
  const desk = { lease: leaseOf(office) as CompanySessionLease | null, drivers: [cashDriver()], seconds: 0 };
  const requireCurrent = (isIt: (lease: CompanySessionLease) => boolean) => {
    ensure(desk.lease && isIt(desk.lease), "forbidden");
    return desk.lease;
  };
  const deps: FieldServiceDeps<FieldServerStore> = {
    store,
    server,
    session: { getSnapshot: () => desk.lease, subscribe: () => () => {} },
    guard: {
      capture: (...wanted) =>
        requireCurrent(
          ({ companyId, userId, role, token }) => json([companyId, userId, role, token]) === json(wanted),
        ),
      check: (lease) => requireCurrent((current) => current === lease),
    },
    digest,
    verify: async () => {},
    readProof: async (_owner, _sourceId, { id }) => `file:///${id}`,
    authorize,
    now: () => Date.parse(at((desk.seconds += 1))),
    driver: (companyId, id) =>
      desk.drivers.find((found) => found.companyId === companyId && found.id === id) ?? null,
    drivers: (companyId) => desk.drivers.filter((found) => found.companyId === companyId),
  };
  return { deps, desk };
}
