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
   * To be told of a token that the service refuses as ended: this phone's clock may be behind. When it answers
   * true, `getToken` has another, or gets one.
   */
  distrust(token: string): boolean;
  /**
   * Whose kept sign-in the phone's own lock opened in this run of the app, while it is open: until it is
   * locked again, forgotten or refused by the service. Needs no network, and no session that is ready:
   * listeners hear of it at once. Null whenever nobody is signed in.
   */
  openedUserId(): string | null;
  getSnapshot(): SessionSnapshot;
  subscribe(listener: () => void): () => void;
  /** Hides the companies at once. */
  lock(): void;
  /** Reads what is stored on the first call, and asks the service how things stand on every one. */
  restore(): Promise<void>;
  /**
   * Ends what "recovery_required" stands for: a sign-in without an answer is dropped, a sign-out without one
   * is asked for again. Where `restore` can settle the step, this is the same.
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
  /** What else ends with the sign-in comes first, once it is certain that something can be sent. */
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
