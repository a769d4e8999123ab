import { SESSION_NOT_CHECKED, isFailure, type SessionCore, type SessionKind } from "./session-core";
import {
  credentials,
  type KeptSignIn,
  type Session,
  type SignInCredentials,
  type SignInKind,
} from "./session-records";

export const LOST_PHONE =
  "This phone no longer keeps your sign-in. If you lost this phone, ask your Owner to reset your access.";
export const NO_SCREEN_LOCK =
  "This phone has no screen lock, so Pantrova will not keep you signed in after it closes.";
export const NO_GOOGLE_ACCOUNT =
  "This Google account has no Pantrova account. Ask your company Owner for a setup code, set up your account with that email, then you can use Google.";

/**
 * What the user does with a session. Each operation looks at the state it is called in, and works
 * on the session and the authenticator of that moment.
 */
export function createSessionOperations(core: SessionCore) {
  const { auth, backupCodes, phoneKeep, memory, state, run, save, clearRecord, adopt, inspect } = core;

  /** The session that an operation of this state works on; null when there is none, or no such state. */
  function sessionIn(kind: SessionKind): Session | null {
    return state.get().kind === kind ? core.settledSession() : null;
  }

  /** Answers malformed input, without a run. */
  function note(message: string) {
    state.set({ ...state.get(), message });
  }

  function acceptsSignIn(): boolean {
    const { isRestored, record } = memory;
    return isRestored && state.get().kind === "signed_out" && !record.pending && !record.session;
  }

  async function signin(kind: SignInKind, value: string, password: string): Promise<void> {
    if (!acceptsSignIn()) return;
    let entered: SignInCredentials;
    try {
      entered = credentials(kind, value, password);
    } catch {
      note("Enter a valid email or +country-code phone number and password.");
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
    return run(async () => {
      await phoneKeep?.beginAnew();
      await save("signin");
      let grant: Session;
      try {
        grant = await ask();
      } catch (failure) {
        const hasNoAccount = isFailure(failure, "no_account");
        if (!hasNoAccount && !isFailure(failure, "rejected")) throw failure;
        await clearRecord();
        memory.message = hasNoAccount ? NO_GOOGLE_ACCOUNT : refusalText;
        return "signed_out";
      }
      const isKept = phoneKeep?.hasScreenLock();
      const session = await adopt(grant, isKept ? core.now() : null);
      if (isKept === false) memory.message = NO_SCREEN_LOCK;
      await save("signin", session);
      return inspect();
    }, "Sign-in result could not be confirmed. Do not repeat it; use Check session or assisted recovery.");
  }

  async function verify(code: string): Promise<void> {
    const session = sessionIn("challenge");
    const { verifiedFactorId } = memory;
    if (!session || !verifiedFactorId) return;
    if (!isSixDigits(code)) {
      note("Enter the six-digit authenticator code.");
      return;
    }
    const kept = phoneKeep?.opened();
    await run(async () => {
      await save("challenge");
      const challengeId = await auth.challenge(session, verifiedFactorId);
      await save("verify");
      const grant = await auth.verify(session, verifiedFactorId, challengeId, code);
      await save("verify", await adopt(grant, firstSignIn(kept, grant)));
      return inspect();
    }, "Code rejected or result uncertain. Check session before using a new code.");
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
      note("Enter the six-digit code from your authenticator.");
      return;
    }
    const kept = phoneKeep?.opened();
    await run(async () => {
      let grant: Session;
      try {
        const challengeId = await auth.challenge(session, enrolment.factorId);
        grant = await auth.verify(session, enrolment.factorId, challengeId, code);
      } catch (failure) {
        if (!isFailure(failure, "rejected")) throw failure;
        memory.message = "That code was not accepted. Check the authenticator and try the new code.";
        return "enrol";
      }
      const verified = await adopt(grant, firstSignIn(kept, grant));
      await save(null, verified);
      const kind = await inspect();
      return kind === "ready" ? issue(verified) : kind;
    }, "Authenticator setup could not be confirmed. Use Check session before trying again.");
  }

  async function issueBackupCodes(): Promise<void> {
    const session = sessionIn("backup_codes");
    if (!session || memory.backupCodes) return;
    await run(
      () => issue(session),
      "Backup codes could not be created. Use Check session to continue without them.",
    );
  }

  async function issue({ token }: Session): Promise<SessionKind> {
    if (!backupCodes) return "ready";
    try {
      memory.backupCodes = await backupCodes.issue(token);
    } catch {
      memory.backupCodes = null;
      memory.message =
        "Backup codes could not be created. Try again, or use Check session to continue without them.";
      return "backup_codes";
    }
    return memory.backupCodes?.length ? "backup_codes" : "ready";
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
      note("Enter one of your backup codes.");
      return;
    }
    await run(async () => {
      if ((await backupCodes.use(session.token, entered)) === "refused") {
        memory.message = "That backup code was not accepted. Check it and try again.";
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
    const kind = memory.verifiedFactorId ? "challenge" : "setup_required";
    state.set({ kind, busy: false, message: "", cancelable: true });
  }

  async function cancelStepUp(): Promise<void> {
    if (!state.get().cancelable || core.settledSession()?.aal !== "aal1") return;
    await run(() => {
      memory.isSteppingUp = false;
      return inspect();
    }, SESSION_NOT_CHECKED);
  }

  async function signout(): Promise<void> {
    const { isRestored, record } = memory;
    const mayUnlock = state.get().unlock === true;
    if (!isRestored || record.pending || !(record.session || phoneKeep?.isOnPhone())) return;
    let failureText = "Sign-out could not be confirmed. Company access is hidden; ask for assisted recovery.";
    await run(
      async () => {
        const session = await sessionToEnd(record.session, mayUnlock);
        if (phoneKeep) {
          await phoneKeep.forget();
          failureText =
            "This phone no longer keeps your sign-in, but the server did not confirm sign-out. Company access is hidden; ask for assisted recovery.";
        }
        if (session) {
          await save("logout", session);
          await auth.logout(session);
        }
        await clearRecord();
        memory.message = phoneKeep && !session ? LOST_PHONE : "";
        return "signed_out";
      },
      () => failureText,
    );
  }

  /** The session that the service can still end: it takes a token that has not expired. */
  async function sessionToEnd(session: Session | null, mayUnlock: boolean): Promise<Session | null> {
    if (!phoneKeep || core.isLive(session)) return session;
    if (!mayUnlock || !phoneKeep.isWaiting()) return null;
    try {
      if (await phoneKeep.unlock()) await core.renew();
    } catch {
      // Without an answer the phone forgets the sign-in all the same.
    }
    const renewed = memory.record.session;
    return core.isLive(renewed) ? renewed : null;
  }

  return {
    signin,
    signinWithGoogle,
    verify,
    enrol,
    confirmEnrolment,
    issueBackupCodes,
    finishBackupCodes,
    useBackupCode,
    stepUp,
    cancelStepUp,
    signout,
  };
}

/** A kept sign-in goes on from its first day when the same user proves more. */
function firstSignIn(kept: KeptSignIn | null | undefined, grant: Session): number | null {
  return kept?.userId === grant.userId ? kept.signedInAt : null;
}

function isSixDigits(code: string): boolean {
  return /^[0-9]{6}$/.test(code);
}
