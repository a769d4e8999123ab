import type { AccessController } from "./access";
import { createSessionCore, type SessionControllerOptions } from "./session-core";
import { createSessionOperations } from "./session-operations";
import type { SignInKind } from "./session-records";
import type { SessionSnapshot } from "./session-snapshot";

/**
 * Says who is signed in, and takes the user there. An operation that the present state does not
 * allow does nothing, and none ever fails to its caller: what went wrong becomes a state.
 */
export interface SessionController {
  /** The companies that the user may act for. */
  readonly access: AccessController;
  /** Null when nobody is signed in. Fails with `AccessError` "signed_out" when the sign-in has just ended. */
  getToken(): Promise<string | null>;
  /**
   * Tells the session that the service refused this token as ended, although this phone's clock says it is
   * live. When the answer is true, `getToken` gives another one.
   */
  distrust(token: string): boolean;
  /**
   * The user whose kept sign-in was opened by the phone's own lock in this run of the app. Null after the
   * next lock, after a sign-out, and when the service has refused the sign-in. It needs no network and no
   * session that is ready: listeners hear of it at once.
   */
  openedUserId(): string | null;
  getSnapshot(): SessionSnapshot;
  subscribe(listener: () => void): () => void;
  /** Hides the companies at once. */
  lock(): void;
  /** Reads what is stored on the first call, and asks the service how things stand on every one. */
  restore(): Promise<void>;
  /**
   * The user's way out of "recovery_required": drops a sign-in that was never answered, or asks again for a
   * sign-out. A step that `restore` can settle is left to it.
   */
  settle(): Promise<void>;
  unlock(): Promise<void>;
  signin(kind: SignInKind, value: string, password: string): Promise<void>;
  signinWithGoogle(idToken: string): Promise<void>;
  verify(code: string): Promise<void>;
  /** After a code that the service refused: leads back to where the next one is entered. */
  askForNewCode(): Promise<void>;
  enrol(): Promise<void>;
  confirmEnrolment(code: string): Promise<void>;
  issueBackupCodes(): Promise<void>;
  finishBackupCodes(): Promise<void>;
  useBackupCode(code: string): Promise<void>;
  /** Asks for the authenticator, from a session that was ready without it. */
  stepUp(): void;
  cancelStepUp(): Promise<void>;
  /** `first` ends other work that belongs to the sign-in. It runs once it is certain that the phone has a signal. */
  signout(first?: () => Promise<unknown>): Promise<void>;
}

export function createSessionController(options: SessionControllerOptions): SessionController {
  const core = createSessionCore(options);
  const { access, phoneKeep, state, getToken, distrust, lock, restore, unlock } = core;
  return {
    access,
    getToken,
    distrust,
    openedUserId: () => phoneKeep?.unlockedUserId() ?? null,
    getSnapshot: state.get,
    subscribe: state.subscribe,
    lock,
    restore,
    unlock,
    ...createSessionOperations(core, options),
  };
}
