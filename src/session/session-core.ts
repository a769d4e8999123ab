import { AccessError } from "../app-api/access-error";
import { createObservable } from "../basics/observable";
import { createTurns } from "../basics/turns";
import { createAccessController, type AccessGateway } from "./access";
import { createPhoneKeep } from "./phone-keep";
import { createSessionCodes } from "./session-codes";
import { isFailure } from "./session-failure";
import { createSessionInspection, isOpenWithoutAuthenticator, SIGN_IN_AGAIN } from "./session-inspection";
import { createSessionJournal } from "./session-journal";
import type { BackupCodePort, DeviceKeep, SessionPort, SessionVault } from "./session-records";
import { createSessionRenewal } from "./session-renewal";
import {
  lockedSnapshot,
  resultSnapshot,
  type SessionKind,
  type SessionSnapshot,
  type ShownDetails,
} from "./session-snapshot";
import type { Session } from "./session-token";

export interface SessionControllerOptions {
  audience: string;
  vault: SessionVault;
  /** Used only when the port can refresh: without that there is nothing to keep. */
  keep?: DeviceKeep | undefined;
  auth: SessionPort;
  /** Without it, no backup codes are offered. */
  backupCodes?: BackupCodePort | undefined;
  access(getToken: () => Promise<string | null>, distrust?: (token: string) => boolean): AccessGateway;
  /** Whether the device says for certain that nothing it sends can arrive. Without it, all is tried. */
  isOffline?: (() => Promise<boolean>) | undefined;
  /** In whole seconds since the epoch. */
  now?: () => number;
}

export const SESSION_NOT_CHECKED =
  "Unable to check the saved session. Your field reports remain on this phone.";

export const NO_SIGNAL = "No signal, so nothing was sent. Try again when this phone is connected.";

/** A token is renewed this long before it ends. */
const RENEWAL_LEAD_S = 60;
/** For this long after `distrust` had a token replaced, it replaces no other: the next refusal isn't about its age. */
const LONGEST_TRIAL_S = 300;
/** These outlast the app's leaving the foreground: the user is fetching a code, or writing codes down. */
const OUTLASTS_LOCK: ReadonlySet<SessionKind> = new Set(["challenge", "enrol", "backup_codes"]);
const WITHIN_STEP_UP: ReadonlySet<SessionKind> = new Set([
  "challenge",
  "setup_required",
  "enrol",
  "backup_codes",
]);

/** What the controller remembers from one operation to the next, in memory alone. */
interface SessionMemory extends ShownDetails {
  /** Whether the stored record was read. */
  isRestored: boolean;
  /** The service refused the code of this operation. */
  isCodeRefused: boolean;
  /** The company that was chosen before the step-up. */
  companyToReturnTo: string | null;
}

type Step = () => Promise<SessionKind>;
type FailureText = string | (() => string);

interface Operation {
  /** The state that it began in. */
  readonly from: SessionKind;
  /** Whether the app was locked during the operation in a state that outlasts it: the lock follows at the end. */
  isLockDue: boolean;
}

export type SessionCore = ReturnType<typeof createSessionCore>;

/**
 * The state machine under every operation: it runs one at a time, shows where that has led, and hides
 * everything when the app is locked.
 */
export function createSessionCore(options: SessionControllerOptions) {
  const { audience, vault, auth, isOffline, now = () => Math.floor(Date.now() / 1000) } = options;
  const memory: SessionMemory = {
    isRestored: false,
    isCodeRefused: false,
    message: "",
    refused: null,
    enrolment: null,
    backupCodes: null,
    isSteppingUp: false,
    companyToReturnTo: null,
  };
  const tell = (message: string) => void (memory.message = message);
  const inTurn = createTurns();
  const phoneKeep = options.keep && auth.refresh ? createPhoneKeep(options.keep, inTurn) : undefined;
  const journal = createSessionJournal({ vault, audience, now, inTurn });
  const renewal = createSessionRenewal({ audience, auth, phoneKeep, journal, now, tell });

  const companies = options.access(getToken, distrust);
  // Lists the companies before the state is decided: until then, `getToken` gives no token.
  const undecided = options.access(async () => journal.record().session?.token ?? null);
  const inspection = createSessionInspection({
    auth,
    companies: undecided,
    phoneKeep,
    journal,
    renewal,
    tell,
  });
  const codes = createSessionCodes({
    port: options.backupCodes,
    journal,
    verifiedFactorId: inspection.verifiedFactorId,
    shown: memory,
  });
  const access = createAccessController({
    async listCompanies() {
      const aal = journal.record().session?.aal;
      const rows = inspection.takeListed() ?? (await companies.listCompanies());
      return aal === "aal2" ? rows : rows.filter(isOpenWithoutAuthenticator);
    },
  });

  const state = createObservable<SessionSnapshot>({ kind: "checking", busy: false, message: "" });
  /** The operation under way. That of a ready session ends only when its companies are listed. */
  let running: Operation | null = null;
  let lastDistrustAt = -Infinity;

  /** Does nothing while another operation runs. Shows the state that the step returns, or its failure. */
  async function run(step: Step, failureText: FailureText, needsSignal = false): Promise<void> {
    if (running) return;
    const operation = { from: state.get().kind, isLockDue: false };
    running = operation;
    const checking: SessionSnapshot = { kind: "checking", busy: true, message: "" };
    // If another state is shown by now, such as a lock, it stays and this operation's result is dropped.
    const isOvertaken = () => state.get() !== checking;
    try {
      if (needsSignal && isOffline && (await isOffline())) {
        state.set({ ...state.get(), message: NO_SIGNAL, refused: undefined });
        return;
      }
      memory.message = "";
      memory.refused = null;
      memory.isCodeRefused = false;
      access.reset();
      // If the app was locked while the phone looked for a signal, it stays locked, and the operation goes on unseen.
      if (!state.get().busy) state.set(checking);
      let kind = await step();
      if (isOvertaken()) return;
      // Codes that are owed are made now. If that has just failed, the user goes on without them and is
      // offered them after the next unlock.
      const owedTo = kind === "ready" && operation.from !== "backup_codes" ? codes.owedTo() : null;
      if (owedTo) kind = await codes.issue(owedTo);
      if (isOvertaken()) return;
      if (operation.isLockDue && !OUTLASTS_LOCK.has(kind)) {
        hide();
        return;
      }
      const { companyToReturnTo } = memory;
      showResult(kind);
      if (kind === "ready") await (companyToReturnTo ? access.select(companyToReturnTo) : access.refresh());
      if (memory.backupCodes?.length) await codes.settle();
    } catch (failure) {
      if (isOvertaken()) return;
      if (operation.isLockDue) hide();
      else showFailure(failure, failureText);
    } finally {
      running = null;
      if (state.get().busy) state.set(lockedSnapshot(phoneKeep, false));
    }
  }

  /** For steps that must not begin without a signal: when the phone certainly has none, the state stays as it is. */
  const runConnected = (step: Step, failureText: FailureText) => run(step, failureText, true);

  function showResult(kind: SessionKind) {
    if (kind !== "enrol") memory.enrolment = null;
    if (kind !== "backup_codes") memory.backupCodes = null;
    if (!WITHIN_STEP_UP.has(kind)) memory.isSteppingUp = false;
    if (!memory.isSteppingUp) memory.companyToReturnTo = null;
    state.set(
      kind === "locked"
        ? lockedSnapshot(phoneKeep, false)
        : resultSnapshot(kind, memory, inspection.mayProveMore()),
    );
  }

  function showFailure(failure: unknown, text: FailureText) {
    const reason = typeof text === "string" ? text : text();
    state.set({
      kind: journal.record().pending ? "recovery_required" : "unavailable",
      busy: false,
      message: isFailure(failure, "rejected")
        ? "Sign-in or code was not accepted. Check your details."
        : reason,
      ...(memory.isCodeRefused && { codeRefused: true }),
    });
  }

  /** Doesn't wait for a running operation, since listing the companies asks for the token within one. */
  async function getToken(): Promise<string | null> {
    const before = readySession();
    if (!before) return null;
    let isUnanswered = false;
    if (phoneKeep?.opened() && (!journal.isLive(before) || before.expiresAt <= now() + RENEWAL_LEAD_S)) {
      // Without an answer, the token serves until it ends.
      const outcome = await renewal.renew().catch(() => null);
      isUnanswered = outcome === null;
      // An operation that began meanwhile finds out by itself that the session was refused.
      if (outcome === "refused" && !state.get().busy && journal.settledSession() === before) {
        access.reset();
        const dropped = journal.drop();
        state.set({ kind: "signed_out", busy: false, message: SIGN_IN_AGAIN });
        await dropped;
      }
    }
    const session = readySession();
    if (session && journal.isLive(session)) return session.token;
    if (session && isUnanswered && phoneKeep?.unlockedUserId()) {
      // As after an unlock without signal: what the phone's lock has opened stays open, and the service is asked again.
      access.reset();
      state.set({ kind: "unavailable", busy: false, message: SESSION_NOT_CHECKED });
    } else if (session) lock();
    throw new AccessError("signed_out");
  }

  /**
   * Called with a token that the service refuses while this phone takes it for live. False when there is no
   * other: a token that has just replaced a refused one is not replaced again.
   */
  function distrust(token: string): boolean {
    const session = readySession();
    if (session?.token !== token) return session !== null;
    const sinceLastS = now() - lastDistrustAt;
    if (!phoneKeep?.opened() || (sinceLastS >= 0 && sinceLastS < LONGEST_TRIAL_S)) return false;
    lastDistrustAt = now();
    journal.refuse(token);
    return true;
  }

  function readySession(): Session | null {
    return state.get().kind === "ready" ? journal.settledSession() : null;
  }

  function lock(): void {
    const { kind } = state.get();
    // A running operation counts as the state it began in. If it ends in another, `isLockDue` locks the app then.
    if (OUTLASTS_LOCK.has(running && kind === "checking" ? running.from : kind)) {
      if (running) running.isLockDue = true;
      return;
    }
    const { session, pending } = journal.record();
    if (kind === "signed_out" && !running && !session && !pending) {
      // The service refused the session, but the kept sign-in could still renew it: so that is locked.
      phoneKeep?.lock();
      return;
    }
    hide();
  }

  function hide(): void {
    phoneKeep?.lock();
    memory.enrolment = null;
    memory.backupCodes = null;
    memory.isSteppingUp = false;
    memory.companyToReturnTo = null;
    access.reset();
    state.set(lockedSnapshot(phoneKeep, running !== null));
  }

  function restore(): Promise<void> {
    return run(async () => {
      if (!memory.isRestored) {
        await journal.read();
        // A kept sign-in is opened by an unlock first. That can't help where only the user can settle the open step.
        if (!journal.isStuck()) await phoneKeep?.find();
        memory.isRestored = true;
      }
      return phoneKeep?.isWaiting() ? "locked" : inspection.inspect();
    }, SESSION_NOT_CHECKED);
  }

  async function unlock(): Promise<void> {
    if (!phoneKeep || !state.get().unlock) return;
    await run(async () => {
      if (!(await phoneKeep.unlock())) return "locked";
      // Tells listeners who unlocked the phone (`openedUserId`), so that stored work opens before the service answers.
      state.set(state.get());
      return inspection.inspect();
    }, SESSION_NOT_CHECKED);
  }

  return {
    phoneKeep,
    journal,
    renewal,
    inspection,
    codes,
    memory,
    state,
    access,
    isRunning: () => running !== null,
    run,
    runConnected,
    getToken,
    distrust,
    lock,
    restore,
    unlock,
  };
}
