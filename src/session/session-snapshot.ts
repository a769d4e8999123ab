import { deepFreeze } from "../basics/records";
import type { PhoneKeep } from "./phone-keep";
import type { AuthenticatorEnrolment } from "./session-records";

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

/** What the user enters into a sign-in, one step after the other. */
export type SessionEntry = "contact" | "password" | "code" | "backup code";

export interface SessionSnapshot {
  readonly kind: SessionKind;
  readonly busy: boolean;
  /** The sentence that the account screen shows; empty for none. */
  readonly message: string;
  /** The entry that this sentence refuses. */
  readonly refused?: SessionEntry | undefined;
  /** The user may go on to a session with the authenticator. */
  readonly stepUp?: true;
  /** The user can cancel the step-up. */
  readonly cancelable?: true;
  /** What to enter into the authenticator that is being added. */
  readonly enrolment?: { readonly secret: string; readonly uri: string };
  /** New codes, to be written down now; empty when they could not be made. */
  readonly backupCodes?: readonly string[];
  /** What failed is the last code alone, which the service refused: the next one can be asked for at once. */
  readonly codeRefused?: true;
  /** The phone's own lock can open the session again. */
  readonly unlock?: true;
}

/** What the user should see of an operation besides the state that it led to. */
export interface ShownDetails {
  message: string;
  refused: SessionEntry | null;
  enrolment: AuthenticatorEnrolment | null;
  backupCodes: readonly string[] | null;
  /** While the user adds the authenticator to a session that was ready without it. */
  isSteppingUp: boolean;
}

export const LOCKED_NO_SCREEN_LOCK =
  "Check your session to continue. To unlock with your fingerprint and stay signed in for 30 days, set a screen lock on this phone (Settings, Lock screen).";

/** The snapshot to show after an operation. A ready session may offer its user to go on with the authenticator. */
export function resultSnapshot(
  kind: SessionKind,
  { message, refused, enrolment, backupCodes, isSteppingUp }: ShownDetails,
  mayProveMore: boolean,
): SessionSnapshot {
  return deepFreeze({
    kind,
    busy: false,
    message:
      kind === "recovery_required"
        ? "The previous request is unresolved. Press Check session to go on."
        : message,
    ...(refused && { refused }),
    ...(kind === "ready" && mayProveMore && { stepUp: true }),
    ...(isSteppingUp && kind !== "backup_codes" && { cancelable: true }),
    ...(kind === "enrol" && enrolment && { enrolment: { secret: enrolment.secret, uri: enrolment.uri } }),
    ...(kind === "backup_codes" && { backupCodes: backupCodes ?? [] }),
  });
}

export function lockedSnapshot(phoneKeep: PhoneKeep | undefined, busy: boolean): SessionSnapshot {
  if (!phoneKeep) return { kind: "locked", busy, message: "Check your session to continue." };
  if (!phoneKeep.hasScreenLock()) return { kind: "locked", busy, message: LOCKED_NO_SCREEN_LOCK };
  return { kind: "locked", busy, message: "Unlock Pantrova to continue.", unlock: true };
}
