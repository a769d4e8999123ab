import { createJournalRow, type JournalConnection as Connection } from "../basics/journal-row";
import { saveScopeKey, type SaveJournal, type SaveJournalStore, type SaveScope } from "./save-journal";

/** The lab database's connection, opened when it is first needed. */
export type JournalConnection = () => Promise<Connection>;

/** The journal of one scope in the lab database. */
export function createSqlJournal<Journal extends SaveJournal<unknown>>(
  table: "catalogue_journals" | "trip_journals",
  connection: JournalConnection,
  scope: SaveScope,
  parseJournal: (stored: unknown, scope: SaveScope) => Journal,
): SaveJournalStore<Journal> {
  return createJournalRow(connection, {
    table,
    key: saveScopeKey(scope),
    parse: (stored) => parseJournal(stored, scope),
    refusals: { mismatch: "Journal revision mismatch", notNext: "Invalid revision" },
  });
}
