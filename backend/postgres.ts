import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import postgres from "postgres";
import type { PostgresBegin } from "../src/field-server/postgres/postgres-sql";

export interface PostgresDatabase {
  /** What the field server works through. */
  begin: PostgresBegin;
  /** Runs the statements of these files, in the order of their names, each file once in the life of a database. */
  runFiles(folder: string): Promise<void>;
  /** Runs statements without parameters, one after another. */
  run(statements: string): Promise<void>;
  end(): Promise<void>;
}

/** Connects to a database through the folder of its server's socket. */
export function openPostgres(socketFolder: string, database: string): PostgresDatabase {
  const sql = postgres({
    host: socketFolder,
    database,
    username: "postgres",
    // Counts and revisions are 64 bits wide: neither a text nor a rounded number stands for one.
    types: { bigint: postgres.BigInt },
    onnotice: () => {},
    idle_timeout: 1,
  });

  return {
    async begin(body) {
      const { result } = await sql.begin("isolation level read committed", async (transaction) => {
        // Within a record, since a list is taken for one of queries to wait for.
        return {
          result: await body(async (text, parameters) => {
            const rows = await transaction.unsafe(text, [...parameters]);
            return { rows, affectedRows: rows.count };
          }),
        };
      });
      return result;
    },

    async runFiles(folder) {
      await sql.begin(async (transaction) => {
        await transaction`CREATE SCHEMA IF NOT EXISTS field_private`;
        await transaction`CREATE TABLE IF NOT EXISTS field_private.files_run (name text PRIMARY KEY)`;
        await transaction`LOCK TABLE field_private.files_run`;
        const known = await transaction<{ name: string }[]>`SELECT name FROM field_private.files_run`;
        const names = (await readdir(folder)).filter((name) => name.endsWith(".sql")).sort();
        for (const name of names.filter((file) => !known.some((run) => run.name === file))) {
          await transaction.unsafe(await readFile(join(folder, name), "utf8"));
          await transaction`INSERT INTO field_private.files_run (name) VALUES (${name})`;
        }
      });
    },

    async run(statements) {
      await sql.unsafe(statements);
    },

    end: () => sql.end(),
  };
}
