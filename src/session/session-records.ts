import { AccessError } from "../app-api/access-error";
import { isUuid } from "../basics/identifiers";
import { parsedJson } from "../basics/json";
import { isRecord, type UnknownRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";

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

/** A step at the sign-in service that was begun and is not confirmed yet. */
export type PendingStep = "signin" | "challenge" | "verify" | "logout" | null;

export interface StoredSessionRecord {
  readonly version: 1;
  /** Names the sign-in service and the API that the record belongs to. */
  readonly audience: string;
  readonly session: Session | null;
  readonly pending: PendingStep;
}

/** A sign-in that lasts longer than one access token. */
export interface KeptSignIn {
  readonly version: 1;
  readonly audience: string;
  readonly userId: string;
  /** The first sign-in that this one continues, in whole seconds since the epoch. */
  readonly signedInAt: number;
  readonly refresh: string;
}

export type SignInKind = "email" | "phone";

export interface SignInCredentials {
  readonly kind: SignInKind;
  readonly value: string;
  readonly password: string;
}

export interface AuthenticatorFactor {
  readonly id: string;
  readonly status: "verified" | "unverified";
}

export interface AuthenticatorEnrolment {
  readonly factorId: string;
  /** In base32, as people type it into an authenticator. */
  readonly secret: string;
  /** The "otpauth://totp/" link that opens an authenticator. */
  readonly uri: string;
}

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

/** For what can only be refused, such as input that the service would not take. */
export function requireAccepted(condition: unknown): asserts condition {
  if (!condition) throw new SessionFailure("rejected");
}

export function isFailure(failure: unknown, reason: SessionFailureReason): boolean {
  return failure instanceof SessionFailure && failure.reason === reason;
}

/** The sign-in service. It fails with `SessionFailure` alone; an operation it lacks switches its feature off. */
export interface SessionPort {
  signin(credentials: SignInCredentials): Promise<Session>;
  google?(idToken: string): Promise<Session>;
  /** Each refresh token works once: the session brings the next one. */
  refresh?(refreshToken: string): Promise<Session>;
  /** The authenticators of the session's user. */
  inspect(session: Session): Promise<readonly AuthenticatorFactor[]>;
  /** Yields the id of the challenge. */
  challenge(session: Session, factorId: string): Promise<string>;
  verify(session: Session, factorId: string, challengeId: string, code: string): Promise<Session>;
  enroll?(session: Session): Promise<AuthenticatorEnrolment>;
  unenroll?(session: Session, factorId: string): Promise<void>;
  /** Ends this sign-in at the service, and no other of the same user. "expired" when it was over before. */
  logout(session: Session): Promise<void>;
}

export interface SessionVault {
  read(): Promise<StoredSessionRecord | null>;
  write(record: StoredSessionRecord): Promise<void>;
  clear(): Promise<void>;
}

/** Keeps a sign-in behind the phone's own lock. */
export interface DeviceKeep {
  /** Whether the phone has a screen lock to keep it behind. */
  available(): Promise<boolean>;
  /** Asks the user for a finger, a face or the phone's code. */
  unlock(): Promise<boolean>;
  exists(): Promise<boolean>;
  /** Once after each successful unlock; null at any other time. */
  read(): Promise<KeptSignIn | null>;
  write(kept: KeptSignIn): Promise<void>;
  clear(): Promise<void>;
}

export interface BackupCodePort {
  /** New codes, which replace the earlier ones; null when the service gives none. */
  issue(token: string): Promise<readonly string[] | null>;
  /** "reset": the code is spent, and the account has no authenticator any more. */
  use(token: string, code: string): Promise<"reset" | "refused">;
}

/** Reads an access token. The phone believes it; servers ask the sign-in service. */
export function sessionFromToken(token: unknown): Session {
  requireKnown(isTokenText(token, 8185));
  const { sub, exp, aal } = claimsOf(token);
  requireKnown(isUuid(sub) && isWholeNumber(exp) && isAssuranceLevel(aal));
  return Object.freeze({ token, userId: sub, expiresAt: exp, aal });
}

/** Three parts of base64url text. */
export function isTokenText(value: unknown, longest: number): value is string {
  return isTextUpTo(value, longest) && /^[\w-]+\.[\w-]+\.[\w-]+$/.test(value);
}

export function isRefreshToken(value: unknown): value is string {
  return typeof value === "string" && /^[\w.-]{8,2048}$/.test(value);
}

export function credentials(kind: SignInKind, value: string, password: string): SignInCredentials {
  const trimmed = value.trim();
  const normalised = kind === "email" ? trimmed.toLowerCase() : trimmed;
  const form = kind === "email" ? /^[^\s@]+@[^\s@]+\.[^\s@]+$/ : /^\+[1-9]\d{7,14}$/;
  requireAccepted(password && password.length <= 1024 && normalised.length <= 254 && form.test(normalised));
  return { kind, value: normalised, password };
}

/** Checks what a vault holds. Only the token is believed: the rest of the session is read from it again. */
export function storedSession(value: unknown, audience: string): StoredSessionRecord {
  requireKnown(isRecord(value) && value["version"] === 1 && value["audience"] === audience);
  const { session, pending } = value;
  requireKnown(isPendingStep(pending) && (session === null || isRecord(session)));
  return { version: 1, audience, session: session && sessionFromToken(session["token"]), pending };
}

export function keptSignIn(value: unknown, audience: string): KeptSignIn {
  requireKnown(isRecord(value) && value["version"] === 1 && value["audience"] === audience);
  const { userId, signedInAt, refresh } = value;
  requireKnown(isUuid(userId) && isWholeNumber(signedInAt) && signedInAt > 0 && isRefreshToken(refresh));
  return Object.freeze({ version: 1, audience, userId, signedInAt, refresh });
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

/** The claims of a token whose user the sign-in service has just confirmed. */
export function verifiedSessionClaims(token: string, userId: string, now = Date.now()): UnknownRecord {
  try {
    const claims = claimsOf(token);
    const { sub, exp, aal } = claims;
    requireKnown(isUuid(sub) && sub === userId && isAssuranceLevel(aal));
    requireKnown(isWholeNumber(exp) && exp > Math.floor(now / 1000));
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

/** What does not read as it should leaves open what was done. */
export function requireKnown(condition: boolean): asserts condition {
  if (!condition) throw new SessionFailure("unknown");
}

function isPendingStep(value: unknown): value is PendingStep {
  return [null, "signin", "challenge", "verify", "logout"].includes(value as PendingStep);
}

function isWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value);
}

function isAssuranceLevel(value: unknown): value is AssuranceLevel {
  return value === "aal1" || value === "aal2";
}
