import type { SqlConnection } from "../platform/ports";
import { saveScopeKey, type SaveJournal, type SaveJournalStore, type SaveScope } from "./save-journal";

/** The lab database's connection, opened when it is first needed. */
export type JournalConnection = () => Promise<Pick<SqlConnection, "queryFirst" | "execute">>;

/**
 * The journal of one scope, as a row of its table. What is written is checked like what is read, so
 * that no journal is stored which the next run of the app would refuse.
 */
export function createSqlJournal<Journal extends SaveJournal<unknown>>(
  table: "catalogue_journals" | "trip_journals",
  connection: JournalConnection,
  scope: SaveScope,
  parseJournal: (stored: unknown, scope: SaveScope) => Journal,
): SaveJournalStore<Journal> {
  const key = saveScopeKey(scope);

  return {
    async read() {
      const database = await connection();
      const statement = `SELECT revision, payload FROM ${table} WHERE scope_key = ?`;
      const row = await database.queryFirst<{ revision: number; payload: string }>(statement, [key]);
      if (!row) return null;
      const journal = parseJournal(JSON.parse(row.payload), scope);
      if (journal.revision !== row.revision) throw new Error("Journal revision mismatch");
      return journal;
    },

    async compareAndSet(expectedRevision, next) {
      const isNext = Number.isSafeInteger(expectedRevision) && next.revision === expectedRevision + 1;
      if (!isNext || expectedRevision < 0) throw new Error("Invalid revision");
      const payload = JSON.stringify(parseJournal(next, scope));
      const database = await connection();
      const { changes } =
        expectedRevision === 0
          ? await database.execute(
              `INSERT OR IGNORE INTO ${table} (scope_key, revision, payload) VALUES (?, ?, ?)`,
              [key, next.revision, payload],
            )
          : await database.execute(
              `UPDATE ${table} SET revision = ?, payload = ? WHERE scope_key = ? AND revision = ?`,
              [next.revision, payload, key, expectedRevision],
            );
      return changes === 1;
    },
  };
}
