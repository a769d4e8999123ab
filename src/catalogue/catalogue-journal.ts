/*
 * Checks what is read from the catalogue journal, which holds at most one save for each scope. The
 * revision and scope are checked first, then the kept text is parsed again as a save request, and
 * a confirmed result must fit that request. The SQL store is given the same parser.
 */
import { parseRecord } from "../app-api/api-checks";
import type { ConnectionSource, JournalStore } from "../basics/journal-row";
import { deepFreeze } from "../basics/records";
import {
  parseJournalRevision,
  parseSaveScope,
  saveScopeKey,
  type SaveJournal,
  type SaveScope,
} from "../kept-saves/save-journal";
import { createSqlJournal } from "../kept-saves/sql-journal";
import { catalogueSaved, catalogueWrite, type CatalogueSaved } from "./catalogue-records";

export type CatalogueScope = SaveScope;
export type CatalogueJournal = SaveJournal<CatalogueSaved>;
export type CatalogueJournalStore = JournalStore<CatalogueJournal>;

/**
 * Counted as string length in UTF-16 units, not in bytes: 4096 passes and 4097 is refused.
 */
export const LONGEST_BODY = 4096;

export const catalogueScope: (scope: CatalogueScope) => CatalogueScope = parseSaveScope;
export const catalogueScopeKey: (scope: CatalogueScope) => string = saveScopeKey;

/** The stored journal of this scope, checked with all it holds; the empty one for null. */
export function parseCatalogueJournal(stored: unknown, scope: CatalogueScope): CatalogueJournal {
  const own = catalogueScope(scope);
  // Revision 0 means nothing was written yet; a stored journal that claims it is refused.
  if (stored === null) return deepFreeze({ revision: 0, scope: own, entry: null });
  const journal = parseRecord(stored);
  const revision = parseJournalRevision(journal, own);
  return deepFreeze({ revision, scope: own, entry: parseEntry(journal["entry"], own) });
}

export function sqlCatalogueJournal(
  connection: ConnectionSource,
  scope: CatalogueScope,
): CatalogueJournalStore {
  return createSqlJournal("catalogue_journals", connection, scope, parseCatalogueJournal);
}

function parseEntry(value: unknown, { companyId }: CatalogueScope): CatalogueJournal["entry"] {
  if (value === null) return null;
  const { body, phase, result } = parseRecord(value);
  if (typeof body !== "string" || body.length > LONGEST_BODY) throw new Error("Invalid journal");
  // Both the JSON parser and the request checks throw on a bad text. The text itself is returned
  // unchanged, so a retained request stays exactly as it was typed.
  const write = catalogueWrite(companyId, JSON.parse(body));
  if (phase === "confirmed") return { body, phase, result: catalogueSaved(result, write) };
  if (phase !== "draft" && phase !== "pending") throw new Error("Invalid journal");
  return { body, phase };
}
