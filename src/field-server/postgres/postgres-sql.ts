import { together } from "../../basics/together";
import { ensure } from "../../field-protocol/field-error";
import type { SqlValue } from "../../platform/ports";
import type { FieldSql, FieldTransactionRunner } from "../ports";
import { createProvenStates, type ProvenStates } from "../store/proven-states";

/** What the host answers to one statement. Hosts name the number of changed rows in two ways. */
export interface PostgresResult {
  rows: readonly Readonly<Record<string, unknown>>[];
  affectedRows?: number | null;
  rowCount?: number | null;
}

/**
 * Runs one statement of a transaction, with $1, $2 and so on for its parameters. Several can be asked at
 * once: they run in the order asked, and none after one that fails.
 */
export type PostgresQuery = (text: string, parameters: readonly SqlValue[]) => Promise<PostgresResult>;

/** Runs the body in one transaction: committed when it ends, rolled back when it throws. */
export type PostgresBegin = <Result>(body: (query: PostgresQuery) => Promise<Result>) => Promise<Result>;

/** The field server's transactions over PostgreSQL: under its own role, among its own tables. */
export function postgresFieldTransaction(begin: PostgresBegin): FieldTransactionRunner {
  const proven = createProvenStates();
  return (body) =>
    begin(async (query) => {
      const [, , result] = await together([
        // Both end with the transaction: whoever has the connection next is not affected.
        query("SET LOCAL ROLE field_server", []),
        query("SET LOCAL search_path TO field_private", []),
        body(postgresFieldSql(query, proven)),
      ]);
      return result;
    });
}

export function postgresFieldSql(query: PostgresQuery, proven?: ProvenStates): FieldSql {
  const run = async (statement: string, parameters: readonly SqlValue[] = []) => {
    const result = await query(postgresText(statement), parameters);
    return { ...result, rows: result.rows.map(withNumbers) };
  };
  return {
    dialect: "postgres",
    ...(proven && { proven }),
    queryFirst: async <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      ((await run(statement, parameters)).rows[0] as Row | undefined) ?? null,
    queryAll: async <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      (await run(statement, parameters)).rows as Row[],
    async execute(statement, parameters) {
      const { affectedRows, rowCount } = await run(statement, parameters);
      return { changes: affectedRows ?? rowCount ?? 0 };
    },
  };
}

/** The statement for PostgreSQL: with $1, $2 and so on for each "?", which stands for nothing but parameters. */
export function postgresText(statement: string): string {
  let place = 0;
  return statement.replace(/\?/g, () => `$${(place += 1)}`).replace(/\browid\b/g, "seq");
}

/** PostgreSQL's whole numbers have 64 bits. This server never stores one that is too large for a JavaScript number. */
function withNumbers(row: Readonly<Record<string, unknown>>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(row).map(([column, value]) => {
      if (typeof value !== "bigint") return [column, value];
      const number = Number(value);
      ensure(Number.isSafeInteger(number), "unavailable");
      return [column, number];
    }),
  );
}
