import { hexOf } from "../basics/bytes";
import { PassingFailure } from "../basics/passing-failure";
import type { Crypto, SecureStore, SqlConnection, SqlFiles } from "../platform/ports";

/** What an encrypted database stands on. */
export interface StoragePorts {
  files: SqlFiles;
  secureStore: Pick<SecureStore, "get" | "set" | "delete">;
  crypto: Pick<Crypto, "randomBytes">;
}

/** The key of a new database. It is never shown, logged or derived from anything. */
export const newKey = (crypto: StoragePorts["crypto"]) => hexOf(crypto.randomBytes(32));

export const isKey = (text: string | null): text is string => text !== null && /^[0-9a-f]{64}$/.test(text);

/** The raw key itself, not a pass phrase to derive one from. */
export const keyPragma = (key: string) => `PRAGMA key = "x'${key}'";`;

/**
 * Opens a database once in a run of the app. A failure lasts until the next, unless the phone only didn't give access
 * to the key at the moment. Two windows of a browser may start at once: both would make a key, and one would be lost.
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

/** A connection of its own that waits for a lock. Without a sound key it is refused in the given words. */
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
      // The engine may have rolled back by itself. The first failure is the one that says why.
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

/** What was committed stays committed, and what failed has failed, however the closing goes. */
export const closeQuietly = (connection: SqlConnection) => connection.close().catch(() => {});
