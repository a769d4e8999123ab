import { readFileSync } from "node:fs";
import { json } from "../../src/field-protocol/checks";
import { ensure } from "../../src/field-protocol/field-error";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../src/field-protocol/limits";
import type { FieldState } from "../../src/field-protocol/state";
import type {
  FieldServerStore,
  FieldServiceDeps,
  FieldStoreHooks,
  FieldTransactionRunner,
} from "../../src/field-server/ports";
import { MONEY_IN_ROWS } from "../../src/field-server/rows/money-in-rows";
import { FIELD_EVIDENCE_SCHEMA, FIELD_SERVER_SCHEMA } from "../../src/field-server/store/schema";
import { createServerStore } from "../../src/field-server/store/server-store";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import type { SqlRow, SqlValue } from "../../src/platform/ports";
import type { CompanySessionLease } from "../../src/session/company-session";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import { createMemoryStorage } from "../phone/storage";
import { digest, fieldState } from "../records/field";
import { at, cashDriver, driver, office, owner } from "../records/money";

/** A database with the field server's tables, and what tests do behind the store's back. */
export interface FieldDatabase {
  transaction: FieldTransactionRunner;
  execute(statement: string, parameters?: readonly SqlValue[]): Promise<{ changes: number }>;
  /** All that is stored, table by table. */
  rows(): Promise<Record<string, SqlRow[]>>;
}

/** How a company's money book may be stored. */
export const STORAGES = { document: undefined, rows: MONEY_IN_ROWS };
export type MoneyMode = keyof typeof STORAGES;

/**
 * Where the tests' field servers keep their data: by default in the phone's engine, with books as documents.
 * `postgres-tests/` puts PostgreSQL and rows in place of these.
 */
export const fieldHost: { createDatabase: () => FieldDatabase; money: MoneyMode } = {
  createDatabase: () => createPhoneDatabase(),
  money: "document",
};

export const createFieldDatabase = () => fieldHost.createDatabase();

/** The tables of both money storages, with those of hosted photos, in the phone's engine. */
export function createPhoneDatabase(storage = createMemoryStorage()): FieldDatabase {
  const schema = [...Object.values(FIELD_SERVER_SCHEMA), FIELD_EVIDENCE_SCHEMA, ROW_SCHEMA].join("");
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
  const tables = "SELECT name FROM sqlite_master WHERE type='table'";
  return { transaction, ...behindTheBack(transaction, tables, "rowid") };
}

/**
 * Reads and changes tables directly. `tables` is the engine's query for their names, `place` its column for the
 * order of rows.
 */
export function behindTheBack(
  transaction: FieldTransactionRunner,
  tables: string,
  place: string,
): Omit<FieldDatabase, "transaction"> {
  return {
    execute: (statement, parameters) => transaction((tx) => tx.execute(statement, parameters)),
    rows: () =>
      transaction(async (tx) => {
        const stored: Record<string, SqlRow[]> = {};
        for (const { name } of await tx.queryAll<{ name: string }>(tables)) {
          stored[name] = await tx.queryAll(`SELECT * FROM ${name} ORDER BY ${place}`);
        }
        return stored;
      }),
  };
}

/** The hosted tables of a book's rows. The phone's engine knows no schemas. */
const ROW_SCHEMA = readFileSync("src/field-server/postgres/sql/002-money-rows.sql", "utf8").replaceAll(
  "field_private.",
  "",
);

/** A company's store after its first start, and the server over it for its driver, office user and owner. */
export async function createFieldStore({
  state = fieldState(),
  database = createFieldDatabase(),
  hooks,
  limits = SAMPLE_FIELD_LIMITS,
  money = fieldHost.money,
}: {
  state?: FieldState;
  database?: FieldDatabase;
  hooks?: FieldStoreHooks;
  limits?: FieldLimits;
  money?: MoneyMode;
} = {}) {
  const store = createServerStore(database.transaction, digest, hooks, limits, STORAGES[money]);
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

/**
 * The dependencies of the field services, and `desk`, on which a test changes who is signed in, the drivers and the
 * time.
 */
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
