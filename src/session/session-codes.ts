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
 * The backup codes that come with a new authenticator. They are owed from the moment its first code is sent:
 * should the answer be lost, the authenticator counts all the same, and only this phone knows of the codes.
 */
export function createSessionCodes({ port, journal, verifiedFactorId, shown }: SessionCodesOptions) {
  /** The session of a user who has proved the authenticator that codes are owed for, and no other. */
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

  /** Once the user sees the codes: others would end those that were written down. */
  const settle = () => journal.noteFactorWithoutCodes(undefined).catch(() => {});

  return {
    owedTo,
    issue,
    settle,
    /** False when the phone did not write it down: the code must not be sent then. */
    owe: (factorId: string) =>
      journal.noteFactorWithoutCodes(factorId).then(
        () => true,
        () => false,
      ),
  };
}
