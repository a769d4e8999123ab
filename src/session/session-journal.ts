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
 * The steps that are written down before the service is asked for them, and whether the session that
 * stands beside a step settles it. It does so by what the service says of it or, once it has expired,
 * by its end: the user signs in again. What no session settles stays open to every later app run, until
 * the user has it settled.
 */
const IS_SETTLED_BY_SESSION: Record<Step, boolean> = {
  // By a sign-in: first without a session, so that one whose answer never came stays open.
  signin: true,
  // By an authenticator check, before it asks for a challenge and before it sends the code.
  challenge: true,
  verify: true,
  // By a sign-out: only the service's own answer confirms it.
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

  /** What can't be removed is written over, so that no step is found again that has ended. */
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

    /** Comes before the service is asked. False when the phone did not write it down: nothing may be sent. */
    async begin(step: Step, session = record.session): Promise<boolean> {
      try {
        await save(step, session);
        return true;
      } catch {
        // A phone that reports a failure may have written all the same.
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

    /** Ends the session at once, for one that is in its last minute: it may stay in the vault. */
    async drop() {
      record = withoutSession();
      await empty(record).catch(() => {});
    },

    /** Undefined once its user has been given codes. */
    noteFactorWithoutCodes: (factorWithoutCodes: string | undefined) =>
      replace({ ...record, factorWithoutCodes }),
  };
}
