import { isUuid } from "../basics/identifiers";
import { isRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { requireAccepted, requireKnown } from "./session-failure";
import { isRefreshToken, sessionFromToken, type Session } from "./session-token";

/** A step at the sign-in service that was begun and is not confirmed yet. */
export type PendingStep = "signin" | "challenge" | "verify" | "logout" | null;

export interface StoredSessionRecord {
  readonly version: 1;
  /** Names the sign-in service and the API that the record belongs to. */
  readonly audience: string;
  readonly session: Session | null;
  readonly pending: PendingStep;
  /** An authenticator that was being added: once it counts, its user is still to get backup codes. */
  readonly factorWithoutCodes?: string | undefined;
}

/** A sign-in that lasts longer than one access token. */
export interface KeptSignIn {
  readonly version: 1;
  readonly audience: string;
  readonly userId: string;
  /** When the user signed in by password or Google, in whole seconds since the epoch. Renewals don't change it. */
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
  /** The kept sign-in, once after each successful unlock; null at any other time. */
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
  const factorId = value["factorWithoutCodes"];
  return {
    version: 1,
    audience,
    session: session && sessionFromToken(session["token"]),
    pending,
    factorWithoutCodes: isUuid(factorId) ? factorId : undefined,
  };
}

export function keptSignIn(value: unknown, audience: string): KeptSignIn {
  requireKnown(isRecord(value) && value["version"] === 1 && value["audience"] === audience);
  const { userId, signedInAt, refresh } = value;
  requireKnown(isUuid(userId) && isWhole(signedInAt, 1) && isRefreshToken(refresh));
  return Object.freeze({ version: 1, audience, userId, signedInAt, refresh });
}

function isPendingStep(value: unknown): value is PendingStep {
  return [null, "signin", "challenge", "verify", "logout"].includes(value as PendingStep);
}
