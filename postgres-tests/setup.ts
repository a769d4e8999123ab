import { onTestFinished } from "vitest";
import type { PostgresDatabase } from "../backend/postgres";
import type { FieldTransactionRunner } from "../src/field-server/ports";
import { postgresFieldSql, postgresFieldTransaction } from "../src/field-server/postgres/postgres-sql";
import { behindTheBack, fieldHost } from "../test-support/server/field-server";
import { copyTemplate } from "./databases";

// The tests of the field server run as it is hosted: over PostgreSQL, with books in rows.
const TABLES = "SELECT tablename AS name FROM pg_catalog.pg_tables WHERE schemaname='field_private'";

/** Databases whose test has ended. They were emptied, and serve the next tests. */
const empty: PostgresDatabase[] = [];

fieldHost.money = "rows";
fieldHost.createDatabase = () => {
  const database = (async () => empty.pop() ?? copyTemplate())();
  /** Works as the database's owner, who may do what the server's own role may not. */
  const asOwner: FieldTransactionRunner = async (body) =>
    (await database).begin(async (query) => {
      await query("SET LOCAL search_path TO field_private", []);
      return body(postgresFieldSql(query));
    });

  onTestFinished(async () => {
    const names = await asOwner((tx) => tx.queryAll<{ name: string }>(TABLES));
    await asOwner((tx) => tx.execute(`TRUNCATE ${names.map(({ name }) => name).join()}`));
    empty.push(await database);
  });
  return {
    // One server for all of a test: it knows what it has read.
    transaction: postgresFieldTransaction(async (body) => (await database).begin(body)),
    ...behindTheBack(asOwner, TABLES, "ctid"),
  };
};
