import type { JournalConnection } from "../../basics/journal-row";
import { parsedJson } from "../../basics/json";
import { deepFreeze, isRecord } from "../../basics/records";
import { json, type Digest } from "../../field-protocol/checks";
import type { FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import { parseReview } from "../../field-protocol/review-messages";
import type { OpenWork } from "../../requests/open-work";
import { sqlFinancialJournal, sqlOperationJournal } from "../../requests/sql-journals";
import { readDispatchOriginal } from "./dispatch-original";

/** The office requests of a member that are kept and not yet settled, as their canonical texts. */
export type FieldPendingWork = Readonly<Record<OpenWork, string | null>>;

export interface FieldWork {
  readonly protocol: OpenWork;
  /** The request's canonical text. */
  readonly bytes: string;
}

/** The kind of request that must be settled before another one can be kept. */
export function openWorkIn(kept: FieldPendingWork): OpenWork | null {
  const kinds = ["operation", "billing", "review", "dispatch"] as const;
  return kinds.find((kind) => kept[kind] !== null) ?? null;
}

export async function fieldPendingWork(
  connection: JournalConnection,
  owner: FieldOwner,
  digest: Digest,
): Promise<FieldPendingWork> {
  const source = async () => connection;
  const operation = await sqlOperationJournal(source, owner).read();
  const billing = await sqlFinancialJournal(source, owner).read();
  const review = await readReviewOriginal(connection, owner);
  const dispatch = await readDispatchOriginal(connection, owner, digest);
  return deepFreeze({
    operation: operation?.pending?.bytes ?? null,
    billing: billing?.pending?.bytes ?? null,
    review,
    dispatch: dispatch && json(dispatch),
  });
}

/**
 * Fails while the member has another request open, of whatever kind. The request that is kept already is
 * allowed again. Without `work`, nothing may be kept at all.
 */
export async function requireFieldWorkAdmission(
  connection: JournalConnection,
  owner: FieldOwner,
  digest: Digest,
  work?: FieldWork,
): Promise<void> {
  const kept = await fieldPendingWork(connection, owner, digest);
  for (const [protocol, bytes] of Object.entries(kept) as [OpenWork, string | null][]) {
    ensure(bytes === null || (work?.protocol === protocol && work.bytes === bytes), "conflict");
  }
  if (work) requestIdOf(work);
}

/** The id under which the server remembers the request. */
export function requestIdOf({ protocol, bytes }: FieldWork): string {
  const request = parsedJson(bytes);
  const isMoney = protocol === "operation" || protocol === "billing";
  const named = isMoney && isRecord(request) ? request["command"] : request;
  ensure(isRecord(named) && typeof named["requestId"] === "string", "unavailable");
  return named["requestId"];
}

async function readReviewOriginal(
  connection: JournalConnection,
  { companyId, userId }: FieldOwner,
): Promise<string | null> {
  const row = await connection.queryFirst<{ bytes: string }>(
    "SELECT bytes FROM field_review_originals WHERE company_id = ? AND user_id = ?",
    [companyId, userId],
  );
  if (!row) return null;
  ensure(parseReview(JSON.parse(row.bytes)).companyId === companyId, "unavailable");
  return row.bytes;
}
