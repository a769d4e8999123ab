import { parseRecord, parseUuid } from "../app-api/api-checks";
import { requireTeam } from "../app-api/team-error";
import type { UnknownRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";

/** The user, company and server that a journal belongs to. */
export interface SaveScope {
  /** The server's host name. */
  readonly audience: string;
  readonly userId: string;
  readonly companyId: string;
}

export interface SaveEntry<Result> {
  /** The request, as the very text that is sent. */
  readonly body: string;
  /**
   * "pending" from before the request is sent until its result is known. "draft" when it was not sent, or the
   * server certainly refused it.
   */
  readonly phase: "draft" | "pending" | "confirmed";
  /** Only when confirmed. */
  readonly result?: Result;
}

export interface SaveJournal<Result> {
  /** Raised by one with every write; 0 while nothing is stored. */
  readonly revision: number;
  readonly scope: SaveScope;
  readonly entry: SaveEntry<Result> | null;
}

/** The scope with its ids in lower case. */
export function parseSaveScope(value: unknown): SaveScope {
  const { audience, userId, companyId } = parseRecord(value);
  requireTeam(isAudience(audience));
  return { audience, userId: parseUuid(userId), companyId: parseUuid(companyId) };
}

export function isAudience(value: unknown): value is string {
  return typeof value === "string" && /^[a-z0-9.-]{1,80}$/.test(value);
}

/** The one text that names a scope, under which its journal is stored. */
export function saveScopeKey(scope: unknown): string {
  const { audience, userId, companyId } = parseSaveScope(scope);
  return `${audience}/${userId}/${companyId}`;
}

/** The revision of a stored journal. One that belongs to another scope is refused. */
export function parseJournalRevision(journal: UnknownRecord, scope: SaveScope): number {
  const { revision } = journal;
  const isOwn = saveScopeKey(journal["scope"]) === saveScopeKey(scope);
  if (!isOwn || !isWhole(revision, 1, Number.MAX_SAFE_INTEGER)) throw new Error("Invalid journal");
  return revision;
}
