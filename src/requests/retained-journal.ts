import type { JournalStore } from "../basics/journal-row";
import { deepFreeze, frozenCopy, hasExactKeys, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { isWhole } from "../basics/whole-numbers";
import type { SendMode } from "../field-protocol/checks";
import { financialJson } from "../money-book/canonical-json";
import { requireFinancial } from "../money-book/financial-error";
import { financialId } from "../money-book/identifier";
import type { MoneyRequest } from "../money-book/messages/money-request";

/** Whose journal it is: one member's, in one company. A lease serves as one. */
export interface RetainedScope {
  readonly companyId: string;
  readonly userId: string;
}

const PENDING_STATUSES = [
  /** Being sent, or sent without a known outcome. */
  "uncertain",
  /** The server refused it. Whether it holds an earlier result is still to be asked. */
  "refused",
  /** The server holds no result: the same text may be sent again. */
  "not_found",
  /** Refused, and without a result: it may be sent again or discarded. */
  "refused_not_found",
] as const;
export type PendingStatus = (typeof PENDING_STATUSES)[number];

export interface PendingRequest {
  /** The request's canonical text, which is sent as it stands. */
  readonly bytes: string;
  readonly status: PendingStatus;
  /** How often it was kept for sending. */
  readonly attempts: number;
  /** Why the server refused it, for the user, where it said so. */
  readonly refusal?: string;
}

/** A member's money requests of one protocol: the one under way, and what became of the last ones. */
export interface RetainedJournal<Receipt = unknown> {
  readonly protocol: 1;
  readonly scope: RetainedScope;
  /** Raised by one with every write; 0 while nothing is stored. */
  readonly revision: number;
  /** Never there together with a completed one. */
  readonly pending: PendingRequest | null;
  /** The last request that the server confirmed, until the next is kept. */
  readonly completed: { readonly bytes: string; readonly receipt: Receipt } | null;
  /** The last request that the user gave up after a refusal. */
  readonly discarded?: Pick<PendingRequest, "bytes" | "attempts"> | null;
}

export type RetainedJournalStore<Receipt = unknown> = JournalStore<RetainedJournal<Receipt>>;

export interface RetainedSender {
  /**
   * Answers `{ status: "committed", receipt }`, or in "result" mode also `{ status: "not_found" }`; the
   * caller checks it. `FinancialError` "conflict" and "invalid_request" are refusals for certain, and so is
   * what refuses a driver's report for good. After any other failure the outcome is unknown.
   */
  send(bytes: string, userId: string, token: string, mode: SendMode): Promise<unknown>;
}

/** The rules of one protocol of money requests. Its checks fail with `FinancialError`. */
export interface RetainedCodec<Request extends MoneyRequest<unknown>, Receipt> {
  request(value: unknown): Request;
  /** The request's canonical text. */
  prepare(value: unknown): string;
  receipt(value: unknown, request: Request, userId: string): Receipt;
}

const LONGEST_REQUEST = 24_000;
const LONGEST_REFUSAL = 300;

export function emptyRetainedJournal(scope: RetainedScope): RetainedJournal<never> {
  return deepFreeze({
    protocol: 1,
    scope: parseScope(scope),
    revision: 0,
    pending: null,
    completed: null,
  });
}

/** The text under which the journal of a scope is stored. */
export function retainedScopeKey(scope: RetainedScope): string {
  return financialJson(parseScope(scope));
}

/** Checks a journal of this scope and all that it holds. Every journal that is read or written passes this check. */
export function parseRetainedJournal<Request extends MoneyRequest<unknown>, Receipt>(
  value: unknown,
  scope: RetainedScope,
  codec: RetainedCodec<Request, Receipt>,
): RetainedJournal<Receipt> {
  const { companyId, userId } = parseScope(scope);

  const requireRequest = (bytes: unknown): Request => {
    requireIntact(isTextUpTo(bytes, LONGEST_REQUEST));
    const request = codec.request(JSON.parse(bytes));
    requireIntact(request.companyId === companyId && codec.prepare(request) === bytes);
    return request;
  };

  requireIntact(isRecord(value));
  const { discarded = null, ...others } = value;
  requireIntact(hasExactKeys(others, ["protocol", "scope", "revision", "pending", "completed"]));
  const { protocol, scope: named, revision, pending, completed } = others;
  requireIntact(hasExactKeys(named, ["companyId", "userId"]));
  requireIntact(protocol === 1 && named.companyId === companyId && named.userId === userId);
  requireIntact(isWhole(revision, 0));
  requireIntact(pending === null || completed === null);

  if (pending !== null) {
    requireIntact(isRecord(pending));
    const { refusal = "", ...request } = pending;
    requireIntact(hasExactKeys(request, ["bytes", "status", "attempts"]));
    requireRequest(request.bytes);
    requireIntact((PENDING_STATUSES as readonly unknown[]).includes(request.status));
    requireIntact(isWhole(request.attempts, 1) && isTextUpTo(refusal, LONGEST_REFUSAL));
  }
  if (completed !== null) {
    requireIntact(hasExactKeys(completed, ["bytes", "receipt"]));
    codec.receipt(completed.receipt, requireRequest(completed.bytes), userId);
  }
  if (discarded !== null) {
    requireIntact(hasExactKeys(discarded, ["bytes", "attempts"]));
    requireRequest(discarded.bytes);
    requireIntact(isWhole(discarded.attempts, 1));
  }
  requireIntact(revision > 0 || (pending === null && completed === null && discarded === null));
  return frozenCopy(value) as unknown as RetainedJournal<Receipt>;
}

function parseScope({ companyId, userId }: RetainedScope): RetainedScope {
  financialId(companyId);
  financialId(userId);
  return { companyId, userId };
}

function requireIntact(condition: unknown): asserts condition {
  requireFinancial(condition, "unavailable");
}
