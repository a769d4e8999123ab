import { createJournalRow, type ConnectionSource, type JournalStore } from "../basics/journal-row";
import { saveScopeKey, type SaveJournal, type SaveScope } from "./save-journal";

/** The error's text when the revision in a row's column differs from that in its journal. */
const MISMATCHES = {
  catalogue_journals: "Journal version mismatch",
  trip_journals: "Journal revision mismatch",
};

/** The journal of one scope in the lab database. */
export function createSqlJournal<Journal extends SaveJournal<unknown>>(
  table: keyof typeof MISMATCHES,
  connection: ConnectionSource,
  scope: SaveScope,
  parseJournal: (stored: unknown, scope: SaveScope) => Journal,
): JournalStore<Journal> {
  return createJournalRow(connection, {
    table,
    key: saveScopeKey(scope),
    parse: (stored) => parseJournal(stored, scope),
    refusals: { mismatch: MISMATCHES[table], notNext: "Invalid revision" },
  });
}
