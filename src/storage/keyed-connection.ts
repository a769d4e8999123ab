import { hexOf } from "../basics/bytes";
import { PassingFailure } from "../basics/passing-failure";
import type { Crypto, SecureStore, SqlConnection, SqlFiles } from "../platform/ports";

/** What an encrypted database is made from. */
export interface StoragePorts {
  files: SqlFiles;
  secureStore: Pick<SecureStore, "get" | "set" | "delete">;
  crypto: Pick<Crypto, "randomBytes">;
}

/** The key of a new database. It is never shown, logged or derived from anything. */
export const newKey = (crypto: StoragePorts["crypto"]) => hexOf(crypto.randomBytes(32));

export const isKey = (text: string | null): text is string => text !== null && /^[0-9a-f]{64}$/.test(text);

/** Gives SQLCipher the key itself. Without the x'…' it would take the text for a password. */
export const keyPragma = (key: string) => `PRAGMA key = "x'${key}'";`;

/**
 * Opens a database once in a run of the app. A failure is final for that run, unless it is a
 * `PassingFailure`: then the next call tries again. Only one window of a browser opens at a time, because two
 * would each make a key, and one would be lost.
 */
export function openOnce<Opened>(
  { files }: StoragePorts,
  name: string,
  open: () => Promise<Opened>,
): () => Promise<Opened> {
  let opened: Promise<Opened> | undefined;
  return () =>
    (opened ??= files.exclusively(name, open).catch((failure: unknown) => {
      if (failure instanceof PassingFailure) opened = undefined;
      throw failure;
    }));
}

/** A new connection, which waits for locks. Without a valid key it fails with `refusal`. */
export async function connect(
  name: string,
  key: string | null,
  refusal: string,
  files: SqlFiles,
): Promise<SqlConnection> {
  if (!isKey(key)) throw new Error(refusal);
  const connection = await files.open(name);
  await orClose(connection, () =>
    connection.exec(`${keyPragma(key)} PRAGMA synchronous = FULL; PRAGMA busy_timeout = 5000;`),
  );
  return connection;
}

/** Runs the work in one immediate transaction, then closes the connection. */
export async function transactAndClose<Result>(
  connection: SqlConnection,
  work: (connection: SqlConnection) => Promise<Result>,
): Promise<Result> {
  try {
    await connection.exec("BEGIN IMMEDIATE");
    try {
      const result = await work(connection);
      await connection.exec("COMMIT");
      return result;
    } catch (failure) {
      // The engine may have rolled back by itself, and then refuses this. Only the first failure names the cause.
      await connection.exec("ROLLBACK").catch(() => {});
      throw failure;
    }
  } finally {
    await closeQuietly(connection);
  }
}

/** Closes the connection when the work fails, and passes the failure on. */
export async function orClose<Result>(
  connection: SqlConnection,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    return await work();
  } catch (failure) {
    await closeQuietly(connection);
    throw failure;
  }
}

/** A failure to close is left out: it changes nothing about what was committed. */
export const closeQuietly = (connection: SqlConnection) => connection.close().catch(() => {});
