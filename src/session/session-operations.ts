import { SESSION_NOT_CHECKED, type SessionControllerOptions, type SessionCore } from "./session-core";
import { isFailure } from "./session-failure";
import { SIGN_IN_AGAIN } from "./session-inspection";
import { credentials, type PendingStep, type SignInCredentials, type SignInKind } from "./session-records";
import type { SessionEntry, SessionKind } from "./session-snapshot";
import { sessionFromToken, type Session } from "./session-token";

export const LOST_PHONE =
  "This phone no longer keeps your sign-in. If you lost this phone, ask your Owner to reset your access.";
export const NO_SCREEN_LOCK =
  "This phone has no screen lock, so Pantrova will not keep you signed in after it closes.";
export const NO_GOOGLE_ACCOUNT =
  "This Google account has no Pantrova account. Ask your company Owner for a setup code, set up your account with that email, then you can use Google.";

const NOTHING_SENT = "This phone could not save the request, so nothing was sent. Try again.";
const SIGN_IN_DROPPED = "Your last sign-in was not confirmed. Please sign in again.";
const SIGN_OUT_OPEN =
  "The server still did not confirm sign-out. Use Check session again when this phone has a signal.";
const ENTER_CODE = "Enter the six-digit authenticator code.";
const CODE_REFUSED = "That code was not accepted. Check the authenticator and try the new code.";
const CODE_REFUSED_AGAIN =
  "That code was not accepted either. Codes go by the clock: on the phone that shows them, set date, time and time zone to automatic, and try the new code.";

/**
 * What the user does with a session. Each operation looks at the state it is called in, and works
 * on the session and the authenticator of that moment.
 */
export function createSessionOperations(core: SessionCore, options: SessionControllerOptions) {
  const { auth, backupCodes } = options;
  const { phoneKeep, journal, renewal, codes, memory, state, run, runConnected } = core;
  const { inspect, verifiedFactorId } = core.inspection;
  /** Codes that the service refused, one after another. */
  let refusedInRow = 0;

  /** The session, when the controller is in this state; else null. */
  function sessionIn(kind: SessionKind): Session | null {
    return state.get().kind === kind ? journal.settledSession() : null;
  }

  /** Refuses malformed input without asking the service. */
  function note(message: string, refused: SessionEntry) {
    state.set({ ...state.get(), message, refused });
  }

  function refuse(message: string, refused: SessionEntry) {
    memory.message = message;
    memory.refused = refused;
  }

  /**
   * Writes the step down before the service is asked, because it must not be asked twice. False when nothing
   * may be sent.
   */
  async function begin(step: NonNullable<PendingStep>, session?: Session): Promise<boolean> {
    const isWritten = await journal.begin(step, session);
    if (!isWritten) memory.message = NOTHING_SENT;
    return isWritten;
  }

  function acceptsSignIn(): boolean {
    const { pending, session } = journal.record();
    return memory.isRestored && state.get().kind === "signed_out" && !pending && !session;
  }

  async function signin(kind: SignInKind, value: string, password: string): Promise<void> {
    if (!acceptsSignIn()) return;
    let entered: SignInCredentials;
    try {
      entered = credentials(kind, value, password);
    } catch {
      note("Enter a valid email or +country-code phone number and password.", "contact");
      return;
    }
    await start(() => auth.signin(entered), "Sign-in was not accepted. Check your details.");
  }

  async function signinWithGoogle(idToken: string): Promise<void> {
    const { google } = auth;
    if (!google || !acceptsSignIn()) return;
    await start(
      () => google.call(auth, idToken),
      "Google sign-in was not accepted. Try again, or sign in with your email and password.",
    );
  }

  function start(ask: () => Promise<Session>, refusalText: string): Promise<void> {
    return runConnected(async () => {
      await phoneKeep?.beginAnew();
      if (!(await begin("signin"))) return "signed_out";
      let grant: Session;
      try {
        grant = await ask();
      } catch (failure) {
        const hasNoAccount = isFailure(failure, "no_account");
        if (!hasNoAccount && !isFailure(failure, "rejected")) throw failure;
        await journal.clear();
        if (hasNoAccount) memory.message = NO_GOOGLE_ACCOUNT;
        else refuse(refusalText, "password");
        return "signed_out";
      }
      const session = sessionFromToken(grant.token);
      if (!journal.isLive(session)) return core.inspection.endAtOnce();
      // Stored before the sign-in is kept: from here on, a later app run can find out how it ended.
      await journal.save("signin", session);
      if (phoneKeep && !phoneKeep.hasScreenLock()) memory.message = NO_SCREEN_LOCK;
      await renewal.adoptSignIn(grant);
      return inspect();
    }, "Sign-in result could not be confirmed. Press Check session to go on.");
  }

  async function verify(code: string): Promise<void> {
    const session = sessionIn("challenge");
    const factorId = verifiedFactorId();
    if (!session || !factorId) return;
    if (!isSixDigits(code)) {
      note(ENTER_CODE, "code");
      return;
    }
    const kept = phoneKeep?.opened();
    await run(async () => {
      if (!journal.isLive(session)) return askAnew();
      if (!(await begin("challenge"))) return "challenge";
      const challengeId = await auth.challenge(session, factorId).catch(noteRefusal);
      if (!(await begin("verify"))) return "challenge";
      const grant = await auth.verify(session, factorId, challengeId, code).catch(noteRefusal);
      await journal.save("verify", await renewal.adoptProof(grant, kept));
      refusedInRow = 0;
      return inspect();
    }, "Code rejected or result uncertain. Check session before using a new code.");
  }

  /**
   * A single refusal may be a typing error or a code that has just run out. After the second, the clock is to
   * blame.
   */
  function codeRefused(): string {
    refusedInRow += 1;
    return refusedInRow > 1 ? CODE_REFUSED_AGAIN : CODE_REFUSED;
  }

  function noteRefusal(failure: unknown): never {
    memory.isCodeRefused = isFailure(failure, "rejected");
    throw failure;
  }

  /** Needs no signal, since the refusal has shown how the step ended. The user stays within a step-up. */
  async function askForNewCode(): Promise<void> {
    if (!state.get().codeRefused) return;
    await run(async () => {
      // If the phone can't write this down, its next run asks the service about the session instead.
      await journal.save(null).catch(() => {});
      refuse(codeRefused(), "code");
      return "challenge";
    }, SESSION_NOT_CHECKED);
  }

  /** The user was away for longer than the session lasted, to fetch the code. */
  async function askAnew(): Promise<SessionKind> {
    const kind = await inspect();
    if (kind === "challenge") memory.message = ENTER_CODE;
    if (kind === "signed_out") memory.message ||= SIGN_IN_AGAIN;
    return kind;
  }

  async function enrol(): Promise<void> {
    const session = sessionIn("setup_required");
    if (!session || !auth.enroll || !auth.unenroll) return;
    await run(async () => {
      for (const { id, status } of await auth.inspect(session))
        if (status === "unverified") await auth.unenroll?.(session, id);
      memory.enrolment = (await auth.enroll?.(session)) ?? null;
      return "enrol";
    }, "Authenticator setup could not start. Check session and try again.");
  }

  async function confirmEnrolment(code: string): Promise<void> {
    const session = sessionIn("enrol");
    const { enrolment } = memory;
    if (!session || !enrolment) return;
    if (!isSixDigits(code)) {
      note("Enter the six-digit code from your authenticator.", "code");
      return;
    }
    const kept = phoneKeep?.opened();
    await run(async () => {
      let grant: Session;
      if (!(await codes.owe(enrolment.factorId))) {
        memory.message = NOTHING_SENT;
        return "enrol";
      }
      try {
        const challengeId = await auth.challenge(session, enrolment.factorId);
        grant = await auth.verify(session, enrolment.factorId, challengeId, code);
      } catch (failure) {
        if (!isFailure(failure, "rejected")) throw failure;
        refuse(codeRefused(), "code");
        return "enrol";
      }
      await journal.save(null, await renewal.adoptProof(grant, kept));
      refusedInRow = 0;
      return inspect();
    }, "Authenticator setup could not be confirmed. Use Check session before trying again.");
  }

  async function issueBackupCodes(): Promise<void> {
    const session = sessionIn("backup_codes");
    if (!session || memory.backupCodes) return;
    await run(
      () => codes.issue(session),
      "Backup codes could not be created. Use Check session to continue without them.",
    );
  }

  async function finishBackupCodes(): Promise<void> {
    if (state.get().kind !== "backup_codes") return;
    await run(inspect, SESSION_NOT_CHECKED);
  }

  async function useBackupCode(code: string): Promise<void> {
    const session = sessionIn("challenge");
    if (session?.aal !== "aal1" || !backupCodes) return;
    const entered = code.trim();
    if (!entered || entered.length > 32) {
      note("Enter one of your backup codes.", "backup code");
      return;
    }
    await run(async () => {
      if ((await backupCodes.use(session.token, entered)) === "refused") {
        refuse("That backup code was not accepted. Check it and try again.", "backup code");
        return "challenge";
      }
      memory.message = "Backup code accepted. Your old authenticator was removed. Set up a new one now.";
      return inspect();
    }, "The backup code result could not be confirmed. Use Check session before trying again.");
  }

  function stepUp(): void {
    if (!state.get().stepUp || core.isRunning()) return;
    const selected = core.access.getSnapshot();
    memory.isSteppingUp = true;
    memory.companyToReturnTo = selected.kind === "ready" ? selected.company.companyId : null;
    core.access.reset();
    const kind = verifiedFactorId() ? "challenge" : "setup_required";
    state.set({ kind, busy: false, message: "", cancelable: true });
  }

  async function cancelStepUp(): Promise<void> {
    if (!state.get().cancelable || journal.settledSession()?.aal !== "aal1") return;
    await run(() => {
      memory.isSteppingUp = false;
      return inspect();
    }, SESSION_NOT_CHECKED);
  }

  async function signout(first?: () => Promise<unknown>): Promise<void> {
    const { pending, session: current } = journal.record();
    const { kind, unlock } = state.get();
    const mayUnlock = unlock === true;
    // An open step is settled first. On a locked phone, that begins with the unlock.
    if (pending && kind === "locked") {
      await (mayUnlock ? core.unlock() : core.restore());
      return;
    }
    if (!memory.isRestored || pending || !(current || phoneKeep?.isOnPhone())) {
      await first?.();
      return;
    }
    let failureText =
      "Sign-out could not be confirmed. Company access is hidden. Press Check session to go on.";
    await runConnected(
      async () => {
        await first?.();
        const session = await sessionToEnd(current, mayUnlock);
        if (phoneKeep) {
          await phoneKeep.forget();
          failureText =
            "This phone no longer keeps your sign-in, but the server did not confirm sign-out. Company access is hidden. Press Check session to go on.";
        }
        if (session && !(await begin("logout", session))) return "unavailable";
        const isEnded = session !== null && (await endAtService(session));
        await journal.clear();
        memory.message = phoneKeep && !isEnded ? LOST_PHONE : "";
        return "signed_out";
      },
      () => failureText,
    );
  }

  async function settle(): Promise<void> {
    if (state.get().kind !== "recovery_required") return;
    const { session } = journal.record();
    if (!journal.isStuck()) await core.restore();
    else if (session) await signOutAgain(session);
    else await run(dropSignIn, SESSION_NOT_CHECKED);
  }

  /**
   * Forgets a sign-in without an answer. If the service has granted a session, no phone has it, and it ends
   * by itself.
   */
  async function dropSignIn(): Promise<SessionKind> {
    await journal.clear();
    memory.message = SIGN_IN_DROPPED;
    return "signed_out";
  }

  /** The step stays written down until the service has answered, or the session is over anyway. */
  function signOutAgain(session: Session): Promise<void> {
    return runConnected(async () => {
      const isLive = journal.isLive(session);
      if (isLive) await endAtService(session);
      await journal.clear();
      if (phoneKeep && !isLive) memory.message = LOST_PHONE;
      return "signed_out";
    }, SIGN_OUT_OPEN);
  }

  /**
   * The session to end at the service. It takes only a live token, so an ended one is renewed first, if the
   * phone can be unlocked.
   */
  async function sessionToEnd(session: Session | null, mayUnlock: boolean): Promise<Session | null> {
    if (!phoneKeep || journal.isLive(session)) return session;
    if (!mayUnlock || !phoneKeep.isWaiting()) return null;
    try {
      if (await phoneKeep.unlock()) await renewal.renew();
    } catch {
      // Without an answer the phone forgets the sign-in all the same.
    }
    const renewed = journal.record().session;
    return journal.isLive(renewed) ? renewed : null;
  }

  /** False when it was over before: the password was changed elsewhere, or an Owner has reset the access. */
  async function endAtService(session: Session): Promise<boolean> {
    try {
      await auth.logout(session);
      return true;
    } catch (failure) {
      if (!isFailure(failure, "expired")) throw failure;
      return false;
    }
  }

  return {
    signin,
    signinWithGoogle,
    verify,
    askForNewCode,
    enrol,
    confirmEnrolment,
    issueBackupCodes,
    finishBackupCodes,
    useBackupCode,
    stepUp,
    cancelStepUp,
    signout,
    settle,
  };
}

function isSixDigits(code: string): boolean {
  return /^[0-9]{6}$/.test(code);
}
