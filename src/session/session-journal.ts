import type { InTurn } from "../basics/turns";
import {
  storedSession,
  type PendingStep,
  type SessionVault,
  type StoredSessionRecord,
} from "./session-records";
import type { Session } from "./session-token";

type Step = NonNullable<PendingStep>;

/**
 * These steps are written down before the service is asked for them, so that the next app run finds any that
 * nobody saw end. True: asking the service about the stored session shows how the step ended (if the session
 * has expired, the user signs in again). False: the step stays open until the user settles it.
 */
const IS_SETTLED_BY_SESSION: Record<Step, boolean> = {
  // Written by a sign-in: first without a session, so that it stays open if no answer ever comes.
  signin: true,
  // Written by an authenticator check, before it asks for a challenge and before it sends the code.
  challenge: true,
  verify: true,
  // Written by a sign-out, which only the service's own answer confirms.
  logout: false,
};

export interface SessionJournalOptions {
  vault: SessionVault;
  audience: string;
  now(): number;
  inTurn: InTurn;
}

export type SessionJournal = ReturnType<typeof createSessionJournal>;

/** Who is signed in and which step is under way: in memory at once, and in the vault in turn. */
export function createSessionJournal({ vault, audience, now, inTurn }: SessionJournalOptions) {
  const nobody: StoredSessionRecord = { version: 1, audience, session: null, pending: null };
  /** What the vault holds, or will hold in a moment. Replaced whole, never changed. */
  let record = nobody;
  let refusedToken: string | null = null;

  async function replace(next: StoredSessionRecord): Promise<void> {
    record = next;
    await inTurn(() => vault.write(next));
  }

  const save = (pending: PendingStep, session = record.session) => replace({ ...record, session, pending });

  /** What outlasts a session: the codes that are owed to its user. */
  const withoutSession = () => ({ ...record, session: null, pending: null });

  /** When the phone can't delete the record, it is written over, so that no later run finds a step that has ended. */
  function empty(rest: StoredSessionRecord): Promise<void> {
    const [clear, write] = [() => vault.clear(), () => vault.write(rest)];
    return inTurn(() => (rest.factorWithoutCodes ? write().catch(write).catch(clear) : clear().catch(write)));
  }

  return {
    record: () => record,
    /** The session, unless a step is pending that may have changed it. */
    settledSession: () => (record.pending ? null : record.session),
    /** Whether a step is open that no check will ever settle. */
    isStuck: () => record.pending !== null && !(record.session && IS_SETTLED_BY_SESSION[record.pending]),
    /** As far as this phone knows: where its clock is behind, only the service can tell. */
    isLive: (session: Session | null) =>
      session !== null && session.expiresAt > now() && session.token !== refusedToken,
    /** The service takes this token no more, whatever the clock says. */
    refuse: (token: string) => void (refusedToken = token),

    /** Takes up what an earlier app run has left. */
    async read() {
      const stored = await vault.read();
      record = stored ? storedSession(stored, audience) : nobody;
    },

    save,

    /** Writes the step down before the service is asked. False when the phone could not: nothing may be sent then. */
    async begin(step: Step, session = record.session): Promise<boolean> {
      try {
        await save(step, session);
        return true;
      } catch {
        // The phone may have written the step although it reported a failure, so it is removed again.
        await save(null, session).catch(() => {});
        return false;
      }
    },

    async clear() {
      const cleared = record;
      const rest = withoutSession();
      await empty(rest);
      // A refresh may have brought the next session meanwhile.
      if (record === cleared) record = rest;
    },

    /** Ends the session at once. It may stay in the vault, since it has less than a minute to live. */
    async drop() {
      record = withoutSession();
      await empty(record).catch(() => {});
    },

    /** The authenticator whose user is still to get backup codes; undefined once they have them. */
    noteFactorWithoutCodes: (factorWithoutCodes: string | undefined) =>
      replace({ ...record, factorWithoutCodes }),
  };
}
