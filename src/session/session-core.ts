import type { AccessGateway } from "./access";
import type { BackupCodePort, DeviceKeep, SessionPort, SessionVault } from "./session-records";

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
