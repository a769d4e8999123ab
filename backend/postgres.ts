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

/** Connects to a database that has, or now gets, all that hosted companies need. */
export async function openHostedDatabase(socketFolder: string, name: string): Promise<PostgresDatabase> {
  const database = openPostgres(socketFolder, name);
  for (const files of ["backend/sql", "src/field-server/postgres/sql"]) await database.runFiles(files);
  return database;
}

/** Connects to a database through the folder of its server's socket. */
export function openPostgres(socketFolder: string, database: string): PostgresDatabase {
  const sql = postgres({
    ...EXACTLY,
    host: socketFolder,
    database,
    username: "postgres",
    // In seconds. A connection is opened anew when it is needed.
    idle_timeout: 1,
    // In milliseconds. Whoever stands still within a transaction would keep others from the same records for good. A
    // busy machine that works out a large book there takes its time, and stands still for the database alone.
    connection: { idle_in_transaction_session_timeout: 300_000 },
  });
  return databaseOver(sql);
}

/**
 * A connection can fall silent without an end, as when the database moves to another machine. Its company would wait
 * for it until the network gives up: a quarter of an hour, or for good behind a pool. The SQL files of a new version
 * have no longer either.
 */
const LONGEST_QUERY_S = 30;

/** Connects to a database by its address, as the user whom that names. */
export const openPostgresAt = (address: string, longestQueryS = LONGEST_QUERY_S): PostgresDatabase =>
  databaseOver(postgres(address, { ...EXACTLY, idle_timeout: 60, query_timeout: longestQueryS }));

/** A database that stands still answers nobody, and would keep this program for good. */
const LONGEST_END_S = 5;

const EXACTLY = {
  // Counts and revisions are 64 bits wide: neither a text nor a rounded number stands for one.
  types: { bigint: postgres.BigInt },
  onnotice: () => {},
};

function databaseOver(sql: postgres.Sql<{ bigint: bigint }>): PostgresDatabase {
  return {
    async begin(body) {
      const { result } = await sql.begin("isolation level read committed", async (transaction) => {
        // Within a record, since a list is taken for one of queries to wait for.
        return {
          result: await body(async (text, parameters) => {
            // What isn't prepared is described first, each time: one more way to the database and back.
            const rows = await transaction.unsafe(text, [...parameters], { prepare: true });
            return { rows, affectedRows: rows.count };
          }),
        };
      });
      return result;
    },

    async runFiles(folder) {
      await sql.begin(async (transaction) => {
        // Of several servers that start at once, one does it.
        await transaction`SELECT pg_advisory_xact_lock(1)`;
        // Apart from the tables, to which the server's role is let in.
        await transaction`CREATE SCHEMA IF NOT EXISTS field_files`;
        await transaction`CREATE TABLE IF NOT EXISTS field_files.run (name text PRIMARY KEY)`;
        const earlier = await transaction<{ name: string }[]>`SELECT name FROM field_files.run`;
        const isNew = (file: string) => file.endsWith(".sql") && !earlier.some(({ name }) => name === file);
        for (const file of (await readdir(folder)).filter(isNew).sort()) {
          await transaction.unsafe(await readFile(join(folder, file), "utf8"));
          await transaction`INSERT INTO field_files.run (name) VALUES (${file})`;
        }
      });
    },

    async run(statements) {
      await sql.unsafe(statements);
    },

    end: () => sql.end({ timeout: LONGEST_END_S }),
  };
}
