import { AccessError } from "../app-api/access-error";
import { isUuid } from "../basics/identifiers";
import { parsedJson } from "../basics/json";
import { isRecord, type UnknownRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { isWhole } from "../basics/whole-numbers";
import { requireKnown } from "./session-failure";

/** How surely somebody signed in: "aal1" by password or Google alone, "aal2" with the authenticator too. */
export type AssuranceLevel = "aal1" | "aal2";

export interface Session {
  /** The access token. All other fields but `refresh` are read from it. */
  readonly token: string;
  readonly userId: string;
  /** In whole seconds since the epoch. */
  readonly expiresAt: number;
  readonly aal: AssuranceLevel;
  /** Only on a fresh grant. It is stored in the device keep and nowhere else. */
  readonly refresh?: string;
}

/** Reads an access token. The phone believes it; servers ask the sign-in service. */
export function sessionFromToken(token: unknown): Session {
  requireKnown(isTokenText(token, 8185));
  const { sub, exp, aal } = claimsOf(token);
  requireKnown(isUuid(sub) && isWhole(exp) && isAssuranceLevel(aal));
  return Object.freeze({ token, userId: sub, expiresAt: exp, aal });
}

/** Three parts of base64url text. */
export function isTokenText(value: unknown, longest: number): value is string {
  return isTextUpTo(value, longest) && /^[\w-]+\.[\w-]+\.[\w-]+$/.test(value);
}

export function isRefreshToken(value: unknown): value is string {
  return typeof value === "string" && /^[\w.-]{8,2048}$/.test(value);
}

/** The claims of a token whose user the sign-in service has just confirmed. */
export function verifiedSessionClaims(token: string, userId: string, now = Date.now()): UnknownRecord {
  try {
    const claims = claimsOf(token);
    const { sub, exp, aal } = claims;
    requireKnown(isUuid(sub) && sub === userId && isAssuranceLevel(aal));
    requireKnown(isWhole(exp) && exp > Math.floor(now / 1000));
    return claims;
  } catch {
    throw new AccessError("signed_out");
  }
}

function claimsOf(token: string): UnknownRecord {
  const [, payload = "", ...rest] = token.split(".");
  requireKnown(rest.length === 1 && /^[\w-]+$/.test(payload));
  const claims = parsedJson(decodedText(payload));
  requireKnown(isRecord(claims));
  return claims;
}

/** Empty for what is no text in base64url. */
function decodedText(base64Url: string): string {
  try {
    const binary = atob(base64Url.replaceAll("-", "+").replaceAll("_", "/"));
    const bytes = Uint8Array.from(binary, (character) => character.charCodeAt(0));
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return "";
  }
}

function isAssuranceLevel(value: unknown): value is AssuranceLevel {
  return value === "aal1" || value === "aal2";
}
