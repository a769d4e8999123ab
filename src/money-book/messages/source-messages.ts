import { deepFreeze, hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { canonicalCopy } from "../canonical-json";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type { CompanyRole } from "../model/snapshots";

/** Names one record of a company's book that the office opens to act on it. */
export interface SourceRequest<View extends string> {
  protocol: 1;
  companyId: string;
  view: View;
  sourceId: string;
}

/** What every answer says of itself: which record it shows, to whom, and how the book stood. */
export interface SourceReply<View extends string> extends SourceRequest<View> {
  userId: string;
  role: OfficeRole;
  revision: number;
}

export type OfficeRole = Exclude<CompanyRole, "driver">;

const REQUEST = ["protocol", "companyId", "view", "sourceId"] as const;
const REPLY = [...REQUEST, "userId", "role", "revision"] as const;

export function parseSourceRequest<View extends string>(
  value: unknown,
  views: readonly View[],
): SourceRequest<View> {
  requireFinancial(
    hasExactKeys(value, REQUEST) && value.protocol === 1 && views.includes(value.view as View),
    "invalid_request",
  );
  financialId(value.companyId);
  financialId(value.sourceId);
  return deepFreeze(canonicalCopy(value)) as SourceRequest<View>;
}

/** Checks that a value with these further members is the answer to this request of this reader. */
export function requireSourceReply<Member extends string>(
  value: unknown,
  members: readonly Member[],
  request: SourceRequest<string>,
  userId: string,
  role: CompanyRole,
): asserts value is Record<Member | (typeof REPLY)[number], unknown> {
  requireOfficeReader(userId, role);
  requireFinancial(hasExactKeys(value, [...REPLY, ...members]), "invalid_request");
  requireFinancial(isReplyTo(value, request, userId, role), "unavailable");
  requireFinancial(isWhole(value.revision, 0), "invalid_request");
}

export function requireOfficeReader(userId: string, role: CompanyRole): asserts role is OfficeRole {
  financialId(userId);
  requireFinancial(role === "owner" || role === "office", "forbidden");
}

export function isReplyTo(
  reply: Readonly<Record<Exclude<(typeof REPLY)[number], "revision">, unknown>>,
  request: SourceRequest<string>,
  userId: string,
  role: CompanyRole,
): boolean {
  return (
    reply.protocol === 1 &&
    reply.companyId === request.companyId &&
    reply.userId === userId &&
    reply.role === role &&
    reply.view === request.view &&
    reply.sourceId === request.sourceId
  );
}
