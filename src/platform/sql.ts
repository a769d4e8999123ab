/*
 * Adapts expo-sqlite to the plain engine that waitForLocks expects. Calls then pass through that
 * wrapper, which queues them and waits for locks, before they reach the package.
 */
import { File } from "expo-file-system";
import { defaultDatabaseDirectory, deleteDatabaseAsync, openDatabaseAsync } from "expo-sqlite";
import type { SqlFiles, SqlValue } from "./ports";
import { waitForLocks, type SqlEngine } from "./sql-waiting";

/** SQLCipher, as the phone's package builds it. */
const sqlCipher: SqlEngine = {
  exists: async (name) => new File(`file://${defaultDatabaseDirectory}/${name}`).exists,

  async open(name) {
    // Each open needs its own connection: transactions on a shared one would not be kept apart by
    // SQLite's locks.
    const database = await openDatabaseAsync(name, { useNewConnection: true });
    const queryAll = <Row>(statement: string, parameters: readonly SqlValue[] = []) =>
      database.getAllAsync<Row>(statement, [...parameters]);
    return {
      exec: (batch) => database.execAsync(batch),
      async execute(statement, parameters = []) {
        const { changes } = await database.runAsync(statement, [...parameters]);
        return { changes };
      },
      // Fetches all rows and keeps the first, or null when there is none.
      queryFirst: async <Row>(statement: string, parameters?: readonly SqlValue[]) =>
        (await queryAll<Row>(statement, parameters))[0] ?? null,
      queryAll,
      async cipherVersion() {
        const [row] = await queryAll<{ cipher_version: string }>("PRAGMA cipher_version");
        return row?.cipher_version ?? "";
      },
      close: () => database.closeAsync(),
    };
  },

  remove: (name) => deleteDatabaseAsync(name),
};

/** The phone's encrypted databases. */
export const sqlFiles: SqlFiles = waitForLocks(sqlCipher);
