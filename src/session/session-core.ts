import { AccessError } from "../app-api/access-error";
import { createObservable } from "../basics/observable";
import { deepFreeze } from "../basics/records";
import { createTurns } from "../basics/turns";
import {
  createAccessController,
  parseCompanies,
  refusalReason,
  type AccessGateway,
  type CompanyMembershipRow,
} from "./access";
import { createPhoneKeep } from "./phone-keep";
import {
  sessionFromToken,
  SessionFailure,
  storedSession,
  type AuthenticatorEnrolment,
  type BackupCodePort,
  type DeviceKeep,
  type KeptSignIn,
  type PendingStep,
  type Session,
  type SessionPort,
  type SessionVault,
  type StoredSessionRecord,
} from "./session-records";

export type SessionKind =
  | "checking"
  | "signed_out"
  | "locked"
  | "ready"
  | "challenge"
  | "setup_required"
  | "enrol"
  | "backup_codes"
  | "recovery_required"
  | "unavailable";

export interface SessionSnapshot {
  readonly kind: SessionKind;
  readonly busy: boolean;
  /** The sentence that the account screen shows; empty for none. */
  readonly message: string;
  /** The user may go on to a session with the authenticator. */
  readonly stepUp?: true;
  /** That way can still be left again. */
  readonly cancelable?: true;
  /** What to enter into the authenticator that is being added. */
  readonly enrolment?: { readonly secret: string; readonly uri: string };
  /** New codes, to be written down now; empty when they could not be made. */
  readonly backupCodes?: readonly string[];
  /** The phone's own lock can open the session again. */
  readonly unlock?: true;
}

export interface SessionControllerOptions {
  audience: string;
  vault: SessionVault;
  /** Used only when the port can refresh: without that there is nothing to keep. */
  keep?: DeviceKeep | undefined;
  auth: SessionPort;
  /** Without it, no backup codes are offered. */
  backupCodes?: BackupCodePort | undefined;
  access(getToken: () => Promise<string | null>): AccessGateway;
  /** In whole seconds since the epoch. */
  now?: () => number;
}

export const SIGN_IN_AGAIN = "Please sign in again.";
export const LOCKED_NO_SCREEN_LOCK =
  "Check your session to continue. To unlock with your fingerprint and stay signed in for 30 days, set a screen lock on this phone (Settings, Lock screen).";
export const SESSION_NOT_CHECKED =
  "Unable to check the saved session. Your field reports remain on this phone.";

/** A token is renewed this long before it ends. */
const RENEWAL_LEAD_S = 60;
/** A sign-in is kept for 30 days, however often it is renewed. */
const LONGEST_KEEP_S = 30 * 24 * 60 * 60;

/** These outlast the app's leaving the foreground: the user is fetching a code, or writing codes down. */
const OUTLASTS_LOCK: ReadonlySet<SessionKind> = new Set(["challenge", "enrol", "backup_codes"]);
const WITHIN_STEP_UP: ReadonlySet<SessionKind> = new Set([
  "challenge",
  "setup_required",
  "enrol",
  "backup_codes",
]);

/** What the controller remembers from one operation to the next, in memory alone. */
interface SessionMemory {
  /** What the vault holds, or will hold in a moment. Replaced whole, never changed. */
  record: StoredSessionRecord;
  /** Whether the stored record was read. */
  isRestored: boolean;
  /** For the state that the present operation ends in. */
  message: string;
  /** The user's one authenticator, when there is exactly one and it is verified. */
  verifiedFactorId: string | null;
  hasOfficeMembership: boolean;
  enrolment: AuthenticatorEnrolment | null;
  backupCodes: readonly string[] | null;
  /** While the user adds the authenticator to a session that was ready without it. */
  isSteppingUp: boolean;
  /** The company that was chosen before the step-up. */
  companyToReturnTo: string | null;
}

/** "refused" by the service or the calendar; "nothing_kept" also when that changed while it was asked. */
type Renewal = "renewed" | "refused" | "nothing_kept";

export type SessionCore = ReturnType<typeof createSessionCore>;

/**
 * The state machine under every operation: one at a time, each step written down before the service
 * is asked, each end judged by what the service says of the session then.
 */
export function createSessionCore(options: SessionControllerOptions) {
  const { audience, vault, auth, now = () => Math.floor(Date.now() / 1000) } = options;
  const inTurn = createTurns();
  const phoneKeep = options.keep && auth.refresh ? createPhoneKeep(options.keep, inTurn) : undefined;
  const nobody: StoredSessionRecord = { version: 1, audience, session: null, pending: null };
  const memory: SessionMemory = {
    record: nobody,
    isRestored: false,
    message: "",
    verifiedFactorId: null,
    hasOfficeMembership: false,
    enrolment: null,
    backupCodes: null,
    isSteppingUp: false,
    companyToReturnTo: null,
  };
  const state = createObservable<SessionSnapshot>({ kind: "checking", busy: false, message: "" });
  /** From the start of an operation to its end, the listing of the companies of a ready session included. */
  let isRunning = false;
  let renewal: Promise<Renewal> | null = null;

  const companies = options.access(getToken);
  // Asked while the state is still being decided, when `getToken` gives nothing yet.
  const undecidedCompanies = options.access(async () => memory.record.session?.token ?? null);
  const access = createAccessController({
    async listCompanies() {
      const aal = memory.record.session?.aal;
      const rows = await companies.listCompanies();
      return aal === "aal2" ? rows : rows.filter(isOpenWithoutAuthenticator);
    },
  });

  /** Refused while another operation runs. It ends in the state that the step yields, or in a failure's. */
  async function run(step: () => Promise<SessionKind>, failureText: string | (() => string)): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    const checking: SessionSnapshot = { kind: "checking", busy: true, message: "" };
    try {
      memory.message = "";
      access.reset();
      state.set(checking);
      const kind = await step();
      // Whatever was shown since, a lock above all, holds over this answer.
      if (state.get() !== checking) return;
      const { companyToReturnTo } = memory;
      showResult(kind);
      if (kind === "ready") await (companyToReturnTo ? access.select(companyToReturnTo) : access.refresh());
    } catch (failure) {
      if (state.get() === checking) showFailure(failure, failureText);
    } finally {
      isRunning = false;
      if (state.get().busy) state.set(lockedSnapshot());
    }
  }

  function showResult(kind: SessionKind) {
    if (kind !== "enrol") memory.enrolment = null;
    if (kind !== "backup_codes") memory.backupCodes = null;
    if (!WITHIN_STEP_UP.has(kind)) memory.isSteppingUp = false;
    if (!memory.isSteppingUp) memory.companyToReturnTo = null;
    state.set(kind === "locked" ? lockedSnapshot(false) : resultSnapshot(kind));
  }

  function resultSnapshot(kind: SessionKind): SessionSnapshot {
    const { record, message, verifiedFactorId, hasOfficeMembership, enrolment, backupCodes, isSteppingUp } =
      memory;
    const mayStepUp = record.session?.aal === "aal1" && (verifiedFactorId !== null || hasOfficeMembership);
    return deepFreeze({
      kind,
      busy: false,
      message:
        kind === "recovery_required"
          ? "The previous request is unresolved. Ask for assisted recovery before trying again."
          : message,
      ...(kind === "ready" && mayStepUp && { stepUp: true }),
      ...(isSteppingUp && kind !== "backup_codes" && { cancelable: true }),
      ...(kind === "enrol" && enrolment && { enrolment: { secret: enrolment.secret, uri: enrolment.uri } }),
      ...(kind === "backup_codes" && { backupCodes: backupCodes ?? [] }),
    });
  }

  function lockedSnapshot(busy = isRunning): SessionSnapshot {
    if (!phoneKeep) return { kind: "locked", busy, message: "Check your session to continue." };
    if (!phoneKeep.hasScreenLock()) return { kind: "locked", busy, message: LOCKED_NO_SCREEN_LOCK };
    return { kind: "locked", busy, message: "Unlock Pantrova to continue.", unlock: true };
  }

  function showFailure(failure: unknown, text: string | (() => string)) {
    const reason = typeof text === "string" ? text : text();
    state.set({
      kind: memory.record.pending ? "recovery_required" : "unavailable",
      busy: false,
      message: isFailure(failure, "rejected")
        ? "Sign-in or code was not accepted. Check your details."
        : reason,
    });
  }

  /** Written before the service is asked: a step whose end nobody saw is found again by the next app run. */
  async function save(pending: PendingStep, session = memory.record.session): Promise<void> {
    const record: StoredSessionRecord = { version: 1, audience, session, pending };
    memory.record = record;
    await inTurn(() => vault.write(record));
  }

  async function clearRecord(): Promise<void> {
    const { record } = memory;
    await inTurn(() => vault.clear());
    // A refresh may have brought the next session meanwhile.
    if (memory.record === record) memory.record = nobody;
  }

  /**
   * Takes a fresh grant, and keeps its refresh token behind the phone's lock and nowhere else. A
   * sign-in that is not to be kept, with no time of its first, ends what was kept before.
   */
  async function adopt(grant: Session, signedInAt: number | null): Promise<Session> {
    const session = sessionFromToken(grant.token);
    if (!phoneKeep) return session;
    if (signedInAt === null || !grant.refresh) {
      await phoneKeep.forget();
      return session;
    }
    const { userId } = session;
    const kept: KeptSignIn = { version: 1, audience, userId, signedInAt, refresh: grant.refresh };
    if (!(await phoneKeep.store(Object.freeze(kept))))
      memory.message = "This phone could not keep your sign-in. You will sign in again after the app closes.";
    return session;
  }

  /** Asks the service how things stand: the one judge of where every operation ends. */
  async function inspect(): Promise<SessionKind> {
    const { pending, session: stored } = memory.record;
    if (pending === "logout") return "recovery_required";
    if (!isLive(stored)) {
      if (pending) return "recovery_required";
      if (stored) await clearRecord();
      if ((await renew()) === "refused") memory.message = SIGN_IN_AGAIN;
    }
    const { session } = memory.record;
    if (!session) return "signed_out";

    try {
      const [factor, ...others] = await auth.inspect(session);
      memory.verifiedFactorId = factor?.status === "verified" && others.length === 0 ? factor.id : null;
    } catch (failure) {
      if (pending || !isFailure(failure, "expired")) throw failure;
      phoneKeep?.doubt();
      await clearRecord();
      return "signed_out";
    }
    await save(null);

    if (session.aal === "aal2" && memory.verifiedFactorId) return "ready";
    if (session.aal === "aal1" && (await mayWorkWithoutAuthenticator())) return "ready";
    return memory.verifiedFactorId ? "challenge" : "setup_required";
  }

  /** True for drivers and office members; an owner's membership asks for the authenticator. */
  async function mayWorkWithoutAuthenticator(): Promise<boolean> {
    memory.hasOfficeMembership = false;
    try {
      const memberships = parseCompanies(await undecidedCompanies.listCompanies());
      memory.hasOfficeMembership = memberships.some(({ role }) => role === "office");
      return memberships.length > 0 && memberships.every(isOpenWithoutAuthenticator);
    } catch (failure) {
      if (refusalReason(failure) === "mfa_required") return false;
      throw failure;
    }
  }

  function isLive(session: Session | null): boolean {
    return session !== null && session.expiresAt > now();
  }

  /** Renews the session from what is kept. Whoever asks meanwhile gets the same answer. */
  function renew(): Promise<Renewal> {
    renewal ??= renewOnce().finally(() => {
      renewal = null;
    });
    return renewal;
  }

  async function renewOnce(): Promise<Renewal> {
    const kept = phoneKeep?.opened();
    if (!phoneKeep || !kept || !auth.refresh) return "nothing_kept";
    const isStillKept = phoneKeep.watch();
    const isKeptTooLong = now() - kept.signedInAt >= LONGEST_KEEP_S;
    const grant = isKeptTooLong ? null : await unlessRefused(auth.refresh(kept.refresh));
    // Signed out, or in again, meanwhile: this answer is nobody's.
    if (!isStillKept()) return "nothing_kept";
    if (grant?.userId !== kept.userId) {
      await phoneKeep.forget();
      return "refused";
    }
    // Asked for at once, and stored in this order: a sign-out that starts meanwhile clears both.
    await Promise.all([
      adopt(grant, kept.signedInAt),
      memory.record.pending ? undefined : save(null, sessionFromToken(grant.token)),
    ]);
    return "renewed";
  }

  /** Never waits for its turn: listing the companies asks for the token while an operation runs. */
  async function getToken(): Promise<string | null> {
    const before = readySession();
    if (!before) return null;
    if (phoneKeep?.opened() && before.expiresAt <= now() + RENEWAL_LEAD_S) {
      // Without an answer, the token serves until it ends.
      const outcome = await renew().catch(() => null);
      // An operation that began meanwhile judges the session by itself.
      if (outcome === "refused" && !state.get().busy && settledSession() === before) {
        access.reset();
        memory.record = nobody;
        state.set({ kind: "signed_out", busy: false, message: SIGN_IN_AGAIN });
        // A token that stays behind ends within its last minute.
        await clearRecord().catch(() => {});
      }
    }
    const session = readySession();
    if (session && isLive(session)) return session.token;
    if (session) lock();
    throw new AccessError("signed_out");
  }

  function readySession(): Session | null {
    return state.get().kind === "ready" ? settledSession() : null;
  }

  /** The session, unless a step is pending that may have changed it. */
  function settledSession(): Session | null {
    return memory.record.pending ? null : memory.record.session;
  }

  function lock(): void {
    const { kind } = state.get();
    if (OUTLASTS_LOCK.has(kind)) return;
    // Also when nobody is signed in: what is kept could still renew a session that the service refused.
    phoneKeep?.lock();
    const { session, pending } = memory.record;
    if (kind === "signed_out" && !isRunning && !session && !pending) return;
    memory.enrolment = null;
    memory.backupCodes = null;
    memory.isSteppingUp = false;
    memory.companyToReturnTo = null;
    access.reset();
    state.set(lockedSnapshot());
  }

  function restore(): Promise<void> {
    return run(async () => {
      if (!memory.isRestored) {
        const stored = await vault.read();
        memory.record = stored ? storedSession(stored, audience) : nobody;
        const { session, pending } = memory.record;
        // Only an unlock opens a live session, whatever step was interrupted.
        if (!pending || isLive(session)) await phoneKeep?.find();
        memory.isRestored = true;
      }
      return phoneKeep?.isWaiting() ? "locked" : inspect();
    }, SESSION_NOT_CHECKED);
  }

  async function unlock(): Promise<void> {
    if (!phoneKeep || !state.get().unlock) return;
    await run(async () => ((await phoneKeep.unlock()) ? inspect() : "locked"), SESSION_NOT_CHECKED);
  }

  return {
    auth,
    backupCodes: options.backupCodes,
    phoneKeep,
    memory,
    state,
    access,
    now,
    isRunning: () => isRunning,
    isLive,
    settledSession,
    run,
    save,
    clearRecord,
    adopt,
    inspect,
    renew,
    getToken,
    lock,
    restore,
    unlock,
  };
}

export function isFailure(failure: unknown, reason: SessionFailure["reason"]): boolean {
  return failure instanceof SessionFailure && failure.reason === reason;
}

/** Null in place of a refusal. */
async function unlessRefused(answer: Promise<Session>): Promise<Session | null> {
  try {
    return await answer;
  } catch (failure) {
    if (isFailure(failure, "expired") || isFailure(failure, "rejected")) return null;
    throw failure;
  }
}

function isOpenWithoutAuthenticator({ role }: Pick<CompanyMembershipRow, "role">): boolean {
  return role === "driver" || role === "office";
}
