import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import postgres from "postgres";
import type { PostgresBegin } from "../src/field-server/postgres/postgres-sql";

export interface PostgresDatabase {
  /** Runs the field server's transactions. */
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
    // In milliseconds. A transaction that does nothing for so long is ended, or it would lock its records for good.
    // The time is long because a busy machine may need it to work out a large book between two queries.
    connection: { idle_in_transaction_session_timeout: 300_000 },
  });
  return databaseOver(sql);
}

/**
 * A connection can fall silent without closing, as when the database moves to another machine. Without this limit
 * its company would wait for a quarter of an hour, or for good behind a connection pool. It holds for the SQL files
 * of a new version, too.
 */
const LONGEST_QUERY_S = 30;

/** Connects to a database by its address, with the name and password in it. */
export const openPostgresAt = (address: string, longestQueryS = LONGEST_QUERY_S): PostgresDatabase =>
  databaseOver(postgres(address, { ...EXACTLY, idle_timeout: 60, query_timeout: longestQueryS }));

/** How long `end` waits for running queries: a database that never answers would keep this program from ending. */
const LONGEST_END_S = 5;

const EXACTLY = {
  // PostgreSQL's 64-bit numbers come as BigInt: by default they would be texts.
  types: { bigint: postgres.BigInt },
  onnotice: () => {},
};

function databaseOver(sql: postgres.Sql<{ bigint: bigint }>): PostgresDatabase {
  return {
    async begin(body) {
      const { result } = await sql.begin("isolation level read committed", async (transaction) => {
        // Wrapped in an object, because the package takes a returned list for queries that it has to wait for.
        return {
          result: await body(async (text, parameters) => {
            // Prepared, because other statements cost one more way to the database and back each time.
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
        // In a schema of its own, which the field server's role can't enter.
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
