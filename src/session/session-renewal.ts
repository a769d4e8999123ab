import type { PhoneKeep } from "./phone-keep";
import { isFailure } from "./session-failure";
import type { SessionJournal } from "./session-journal";
import type { KeptSignIn, SessionPort } from "./session-records";
import { sessionFromToken, type Session } from "./session-token";

/** A sign-in is kept for 30 days, however often it is renewed. */
const LONGEST_KEEP_S = 30 * 24 * 60 * 60;

const NOT_KEPT = "This phone could not keep your sign-in. You will sign in again after the app closes.";

/**
 * "refused": by the service, or after 30 days. "nothing_kept": also when the sign-in was forgotten or
 * replaced during the request.
 */
type Renewal = "renewed" | "refused" | "nothing_kept";

export interface SessionRenewalOptions {
  audience: string;
  auth: SessionPort;
  phoneKeep: PhoneKeep | undefined;
  journal: SessionJournal;
  now(): number;
  /** Says what the user should know of the sign-in that was taken. */
  tell(message: string): void;
}

export type SessionRenewal = ReturnType<typeof createSessionRenewal>;

/** Keeps what the service grants behind the phone's lock, and renews the session from it. */
export function createSessionRenewal(options: SessionRenewalOptions) {
  const { audience, auth, phoneKeep, journal, now, tell } = options;
  let renewal: Promise<Renewal> | null = null;

  /**
   * Takes the session that the service has granted. Its refresh token is stored in the phone's keep and
   * nowhere else. Without `signedInAt` it is not kept, and what was kept before is deleted.
   */
  async function adopt(grant: Session, signedInAt: number | null): Promise<Session> {
    const session = sessionFromToken(grant.token);
    if (!phoneKeep) return session;
    if (signedInAt === null || !grant.refresh) {
      await phoneKeep.forget();
      return session;
    }
    const { userId } = session;
    const kept: KeptSignIn = { version: 1, audience, userId, signedInAt, refresh: grant.refresh };
    if (!(await phoneKeep.store(Object.freeze(kept)))) tell(NOT_KEPT);
    return session;
  }

  async function renewOnce(): Promise<Renewal> {
    const kept = phoneKeep?.opened();
    if (!phoneKeep || !kept || !auth.refresh) return "nothing_kept";
    const isStillKept = phoneKeep.watch();
    const isKeptTooLong = now() - kept.signedInAt >= LONGEST_KEEP_S;
    const grant = isKeptTooLong ? null : await unlessRefused(auth.refresh(kept.refresh));
    // The user has signed out meanwhile, or in again: the answer belongs to a sign-in that is gone.
    if (!isStillKept()) return "nothing_kept";
    if (grant?.userId !== kept.userId) {
      await phoneKeep.forget();
      return "refused";
    }
    // Both writes are queued at once, so that a sign-out which starts meanwhile clears both.
    await Promise.all([
      adopt(grant, kept.signedInAt),
      journal.record().pending ? undefined : journal.save(null, sessionFromToken(grant.token)),
    ]);
    return "renewed";
  }

  return {
    /** Takes a new sign-in, and keeps it if the phone has a screen lock. */
    adoptSignIn: (grant: Session) => adopt(grant, phoneKeep?.hasScreenLock() ? now() : null),

    /** Takes the session of a user who has proved an authenticator. It stays kept, and its 30 days go on. */
    adoptProof: (grant: Session, kept: KeptSignIn | null | undefined) =>
      adopt(grant, kept?.userId === grant.userId ? kept.signedInAt : null),

    /** Renews the session from what is kept. Whoever asks meanwhile gets the same answer. */
    renew(): Promise<Renewal> {
      renewal ??= renewOnce().finally(() => {
        renewal = null;
      });
      return renewal;
    },
  };
}

/** Null in place of a refusal. */
async function unlessRefused(answer: Promise<Session>): Promise<Session | null> {
  try {
    return await answer;
  } catch (failure) {
    if (isFailure(failure, "expired") || isFailure(failure, "rejected")) return null;
    throw failure;
  }
}
