import { isProjectAddress, isPublishableKey } from "../app-api/hosted-service";
import { bearer, sendRequest, type Fetcher, type HttpRequest } from "../app-api/http-request";
import { isUuid } from "../basics/identifiers";
import { isRecord } from "../basics/records";
import {
  isRejectedSessionRead,
  requireAccepted,
  requireKnown,
  SessionFailure,
  type SessionFailureReason,
} from "./session-failure";
import type { AuthenticatorEnrolment, AuthenticatorFactor, SessionPort } from "./session-records";
import { isRefreshToken, isTokenText, sessionFromToken, type Session } from "./session-token";

const TIMEOUT_MS = 15_000;

export interface HostedSignInOptions {
  url: string;
  publishableKey: string;
  fetcher: Fetcher;
  now?: () => number;
}

interface Question {
  /** The signed-in user's session, whose token is sent along. */
  session?: Session;
  method?: HttpRequest["method"];
  body?: Record<string, string>;
  /** Set for the two questions whose answers mean something else by the same status. */
  kind?: "refresh" | "logout";
}

/** The sign-in service of connected builds. It asks once, and remembers nothing. */
export function createSessionPort(options: HostedSignInOptions): Required<SessionPort> {
  const { url, publishableKey, fetcher, now = Date.now } = options;
  if (!isProjectAddress(new URL(url), "/") || !isPublishableKey(publishableKey))
    throw new Error("Invalid Auth configuration");

  async function ask(path: string, question: Question): Promise<unknown> {
    const { session, body, method = body ? "POST" : "GET", kind } = question;
    try {
      const headers: Record<string, string> = { apikey: publishableKey, "Content-Type": "application/json" };
      if (session) headers["Authorization"] = bearer(session.token);
      const request = { method, headers, ...(body && { body: JSON.stringify(body) }), timeoutMs: TIMEOUT_MS };
      return await sendRequest(fetcher, new URL(`/auth/v1/${path}`, url), request, async (reply) => {
        const refusal = await refusalOf(reply, method, kind);
        if (refusal) throw new SessionFailure(refusal);
        return reply.status === 204 ? null : reply.json();
      });
    } catch (failure) {
      throw failure instanceof SessionFailure ? failure : new SessionFailure("unknown");
    }
  }

  return {
    async signin({ kind, value, password }) {
      return readGrant(await ask("token?grant_type=password", { body: { [kind]: value, password } }));
    },

    async google(idToken) {
      requireAccepted(isTokenText(idToken, 8192));
      const body = { provider: "google", id_token: idToken };
      return readGrant(await ask("token?grant_type=id_token", { body }));
    },

    async refresh(refreshToken) {
      if (!isRefreshToken(refreshToken)) throw new SessionFailure("expired");
      const body = { refresh_token: refreshToken };
      const session = readGrant(await ask("token?grant_type=refresh_token", { kind: "refresh", body }));
      requireKnown(session.refresh !== undefined);
      return session;
    },

    async inspect(session) {
      const user = await ask("user", { session });
      requireKnown(isRecord(user) && user["id"] === session.userId && user["is_anonymous"] !== true);
      const { factors = [] } = user;
      requireKnown(Array.isArray(factors));
      return factors.map(readFactor);
    },

    async challenge(session, factorId) {
      requireAccepted(isUuid(factorId));
      const reply = await ask(`factors/${factorId}/challenge`, { session, body: {} });
      requireKnown(isRecord(reply) && isUuid(reply["id"]));
      return reply["id"];
    },

    async verify(session, factorId, challengeId, code) {
      requireAccepted(isUuid(factorId) && isUuid(challengeId) && /^\d{6}$/.test(code));
      const body = { challenge_id: challengeId, code };
      const verified = readGrant(await ask(`factors/${factorId}/verify`, { session, body }));
      requireKnown(verified.userId === session.userId && verified.aal === "aal2");
      return verified;
    },

    async enroll(session) {
      // The service refuses a second authenticator of the same name.
      const body = { factor_type: "totp", friendly_name: `Pantrova ${now()}` };
      return readEnrolment(await ask("factors", { session, body }));
    },

    async unenroll(session, factorId) {
      requireAccepted(isUuid(factorId));
      await ask(`factors/${factorId}`, { session, method: "DELETE" });
    },

    async logout(session) {
      await ask("logout?scope=local", { session, body: {}, kind: "logout" });
    },
  };
}

/** Why a reply is no success; undefined when it is one. */
async function refusalOf(
  reply: Response,
  method: HttpRequest["method"],
  kind: Question["kind"],
): Promise<SessionFailureReason | undefined> {
  const { status } = reply;
  if ((method === "GET" || kind === "logout") && (await isRejectedSessionRead(reply))) return "expired";
  if (kind === "refresh") {
    // "Timeout" and "too many requests" say nothing about the refresh token, which may still be good.
    if (status >= 400 && status < 500 && status !== 408 && status !== 429) return "expired";
  } else {
    if (status === 422 && (await isSignupDisabled(reply))) return "no_account";
    if (status === 400 || status === 422 || status === 429) return "rejected";
  }
  const isDone = kind === "logout" ? status === 204 : reply.ok;
  return isDone ? undefined : "unknown";
}

async function isSignupDisabled(reply: Response): Promise<boolean> {
  const body: unknown = await reply.json().catch(() => null);
  return isRecord(body) && body["error_code"] === "signup_disabled";
}

function readGrant(reply: unknown): Session {
  requireKnown(isRecord(reply));
  const session = sessionFromToken(reply["access_token"]);
  const refresh = reply["refresh_token"];
  return isRefreshToken(refresh) ? Object.freeze({ ...session, refresh }) : session;
}

function readFactor(factor: unknown): AuthenticatorFactor {
  requireKnown(isRecord(factor) && isUuid(factor["id"]) && factor["factor_type"] === "totp");
  const { id, status } = factor;
  requireKnown(status === "verified" || status === "unverified");
  return Object.freeze({ id, status });
}

function readEnrolment(reply: unknown): AuthenticatorEnrolment {
  requireKnown(isRecord(reply) && isUuid(reply["id"]) && isRecord(reply["totp"]));
  const { secret, uri } = reply["totp"];
  requireKnown(typeof secret === "string" && /^[A-Z2-7]{16,128}=*$/.test(secret));
  requireKnown(typeof uri === "string" && uri.startsWith("otpauth://totp/") && uri.length <= 1024);
  return Object.freeze({ factorId: reply["id"], secret, uri });
}
