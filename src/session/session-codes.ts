import type { SessionJournal } from "./session-journal";
import type { BackupCodePort } from "./session-records";
import type { SessionKind, ShownDetails } from "./session-snapshot";
import type { Session } from "./session-token";

export interface SessionCodesOptions {
  /** Without it, there are no codes. */
  port: BackupCodePort | undefined;
  journal: SessionJournal;
  verifiedFactorId(): string | null;
  shown: ShownDetails;
}

/**
 * The backup codes that come with a new authenticator. The phone notes that they are owed before it sends the
 * authenticator's first code: if the answer is lost, the service has the authenticator all the same, and
 * nobody else knows that its user has no codes yet.
 */
export function createSessionCodes({ port, journal, verifiedFactorId, shown }: SessionCodesOptions) {
  /** The session of the user whom codes are owed to, once they have proved the new authenticator. */
  function owedTo(): Session | null {
    const { session, factorWithoutCodes } = journal.record();
    return session?.aal === "aal2" && factorWithoutCodes === verifiedFactorId() ? session : null;
  }

  async function issue({ token }: Session): Promise<SessionKind> {
    try {
      shown.backupCodes = (await port?.issue(token)) ?? null;
    } catch {
      shown.backupCodes = null;
      shown.message =
        "Backup codes could not be created. Try again, or use Check session to continue without them.";
      return "backup_codes";
    }
    if (shown.backupCodes?.length) return "backup_codes";
    await settle();
    return "ready";
  }

  /** Called once the user sees the codes: issuing new ones later would make those that they wrote down worthless. */
  const settle = () => journal.noteFactorWithoutCodes(undefined).catch(() => {});

  return {
    owedTo,
    issue,
    settle,
    /**
     * Notes that codes are owed. False when the phone could not write that: the authenticator's code must not
     * be sent then.
     */
    owe: (factorId: string) =>
      journal.noteFactorWithoutCodes(factorId).then(
        () => true,
        () => false,
      ),
  };
}
