import { isRecord } from "../basics/records";

/**
 * - "unknown": nobody can say whether it was done, or what was read makes no sense;
 * - "rejected": the service refused the credentials or the code;
 * - "expired": the session, or what renews it, is no longer valid;
 * - "no_account": the service knows nobody by this sign-in, and makes no account for it.
 */
export type SessionFailureReason = "unknown" | "rejected" | "expired" | "no_account";

export class SessionFailure extends Error {
  override name = "SessionFailure";

  constructor(readonly reason: SessionFailureReason) {
    super(reason);
  }
}

/** Fails with "rejected", for input that the service would refuse anyway. */
export function requireAccepted(condition: unknown): asserts condition {
  if (!condition) throw new SessionFailure("rejected");
}

/** Fails with "unknown", for an answer that makes no sense: the request may have been carried out. */
export function requireKnown(condition: boolean): asserts condition {
  if (!condition) throw new SessionFailure("unknown");
}

export function isFailure(failure: unknown, reason: SessionFailureReason): boolean {
  return failure instanceof SessionFailure && failure.reason === reason;
}

/** Whether the sign-in service answered that it no longer knows the session. The reply can still be read. */
export async function isRejectedSessionRead(reply: Response): Promise<boolean> {
  if (reply.status !== 403) return reply.status === 401;
  const body: unknown = await reply
    .clone()
    .json()
    .catch(() => null);
  return isRecord(body) && (body["error_code"] ?? body["code"]) === "session_not_found";
}
