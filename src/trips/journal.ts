/*
 * Reads the stored trip save of a scope back into a frozen journal, or throws when it does not
 * hold up. A scope that comes from a caller passes through `tripScope` first, so keys and journals
 * are built from the checked one. `sqlTripJournal` hands `parseTripJournal` to the store as its
 * parser, and that leaves the entry to `parseEntry`, which rebuilds the trip command from the
 * saved body.
 */
import { parseRecord, requireKnownKeys } from "../app-api/api-checks";
import type { ConnectionSource, JournalStore } from "../basics/journal-row";
import { deepFreeze } from "../basics/records";
import {
  isAudience,
  parseJournalRevision,
  parseSaveScope,
  saveScopeKey,
  type SaveJournal,
  type SaveScope,
} from "../kept-saves/save-journal";
import { createSqlJournal } from "../kept-saves/sql-journal";
import { LONGEST_BODY, tripReceiptCommand, tripSaved, type TripSaveResult } from "./wire";

export type TripScope = SaveScope;

/** The one trip write of a scope that is under way, or whose outcome is still shown. */
export interface TripJournal extends SaveJournal<TripSaveResult> {
  readonly protocol: 1;
}
export type TripJournalStore = JournalStore<TripJournal>;

export function tripScope(scope: TripScope): TripScope {
  if (!isAudience(scope.audience)) throw new Error("Invalid audience");
  return parseSaveScope(scope);
}

export function tripScopeKey(scope: TripScope): string {
  return saveScopeKey(tripScope(scope));
}

/** The stored journal of this scope, checked with all it holds; the empty one for null. */
export function parseTripJournal(stored: unknown, scope: TripScope): TripJournal {
  const own = tripScope(scope);
  if (stored === null) return deepFreeze({ protocol: 1, revision: 0, scope: own, entry: null });
  const journal = parseRecord(stored);
  requireKnownKeys(journal, ["protocol", "revision", "scope", "entry"]);
  const revision = parseJournalRevision(journal, own);
  if (journal["protocol"] !== 1) throw new Error("Invalid journal");
  return deepFreeze({ protocol: 1, revision, scope: own, entry: parseEntry(journal["entry"], own) });
}

export function sqlTripJournal(connection: ConnectionSource, scope: TripScope): TripJournalStore {
  return createSqlJournal("trip_journals", connection, tripScope(scope), parseTripJournal);
}

function parseEntry(value: unknown, { companyId }: TripScope): TripJournal["entry"] {
  if (value === null) return null;
  const entry = parseRecord(value);
  requireKnownKeys(entry, ["body", "phase", "result"]);
  const { body, phase } = entry;
  if (typeof body !== "string" || body.length > LONGEST_BODY) throw new Error("Invalid journal");
  if (phase !== "pending" && phase !== "confirmed") throw new Error("Invalid journal");
  // Built in both phases, so a pending body from which no trip command can be made is refused too.
  // A confirmed result is then read together with the command that asked for it.
  const command = tripReceiptCommand(companyId, JSON.parse(body));
  if (phase === "confirmed") return { body, phase, result: tripSaved(entry["result"], command) };
  // `in` looks for the key itself, so a pending entry with `result: undefined` is refused as well.
  if ("result" in entry) throw new Error("Invalid pending journal");
  return { body, phase };
}
