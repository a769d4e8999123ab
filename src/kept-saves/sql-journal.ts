import { createJournalRow, type JournalConnection as Connection } from "../basics/journal-row";
import { saveScopeKey, type SaveJournal, type SaveJournalStore, type SaveScope } from "./save-journal";

/** The lab database's connection, opened when it is first needed. */
export type JournalConnection = () => Promise<Connection>;

/** What is wrong with a row whose column and text name two revisions. */
const MISMATCHES = {
  catalogue_journals: "Journal version mismatch",
  trip_journals: "Journal revision mismatch",
};

/** The journal of one scope in the lab database. */
export function createSqlJournal<Journal extends SaveJournal<unknown>>(
  table: keyof typeof MISMATCHES,
  connection: JournalConnection,
  scope: SaveScope,
  parseJournal: (stored: unknown, scope: SaveScope) => Journal,
): SaveJournalStore<Journal> {
  return createJournalRow(connection, {
    table,
    key: saveScopeKey(scope),
    parse: (stored) => parseJournal(stored, scope),
    refusals: { mismatch: MISMATCHES[table], notNext: "Invalid revision" },
  });
}
