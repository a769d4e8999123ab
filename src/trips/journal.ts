import { deepFreeze } from "../money-book/records";
import { parseRecord, requireKnownKeys } from "../session/api-checks";
import {
  isAudience,
  parseJournalRevision,
  parseSaveScope,
  type SaveJournal,
  type SaveJournalStore,
  type SaveScope,
} from "../session/save-workflow";
import { createSqlJournal, type JournalConnection } from "../session/sql-journal";
import { LONGEST_BODY, parseTripSaved, parseTripWrite, type TripSaved } from "./wire";

/** The one trip write of a scope that is under way, or whose outcome is still shown. */
export interface TripJournal extends SaveJournal<TripSaved> {
  readonly protocol: 1;
}

export function parseTripScope(scope: SaveScope): SaveScope {
  if (!isAudience(scope.audience)) throw new Error("Invalid audience");
  return parseSaveScope(scope);
}

/** The stored journal of this scope, checked with all it holds; the empty one for null. */
export function parseTripJournal(stored: unknown, scope: SaveScope): TripJournal {
  const own = parseTripScope(scope);
  if (stored === null) return deepFreeze({ protocol: 1, revision: 0, scope: own, entry: null });
  const journal = parseRecord(stored);
  requireKnownKeys(journal, ["protocol", "revision", "scope", "entry"]);
  const revision = parseJournalRevision(journal, own);
  if (journal["protocol"] !== 1) throw new Error("Invalid journal");
  return deepFreeze({ protocol: 1, revision, scope: own, entry: parseEntry(journal["entry"], own) });
}

export function sqlTripJournal(
  connection: JournalConnection,
  scope: SaveScope,
): SaveJournalStore<TripJournal> {
  return createSqlJournal("trip_journals", connection, parseTripScope(scope), parseTripJournal);
}

function parseEntry(value: unknown, { companyId }: SaveScope): TripJournal["entry"] {
  if (value === null) return null;
  const entry = parseRecord(value);
  requireKnownKeys(entry, ["body", "phase", "result"]);
  const { body, phase } = entry;
  if (typeof body !== "string" || body.length > LONGEST_BODY) throw new Error("Invalid journal");
  if (phase !== "pending" && phase !== "confirmed") throw new Error("Invalid journal");
  const write = parseTripWrite(companyId, JSON.parse(body));
  if (phase === "confirmed") return { body, phase, result: parseTripSaved(entry["result"], write) };
  if ("result" in entry) throw new Error("Invalid pending journal");
  return { body, phase };
}
