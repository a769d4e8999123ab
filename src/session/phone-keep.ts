import { createGeneration } from "../basics/generation";
import type { InTurn } from "../basics/turns";
import type { DeviceKeep, KeptSignIn } from "./session-records";

export type PhoneKeep = ReturnType<typeof createPhoneKeep>;

/**
 * The kept sign-in as the session uses it: stored behind the phone's lock, and open in memory from an unlock
 * to the next lock. Memory changes at once, storage one write after the other: so a refresh that ends during
 * a sign-out can't bring the sign-in back.
 */
export function createPhoneKeep(keep: DeviceKeep, inTurn: InTurn) {
  let opened: KeptSignIn | null = null;
  let unlockedUserId: string | null = null;
  let isLocked = true;
  let isOnPhone = false;
  let hasScreenLock = false;
  const changes = createGeneration();
  const locks = createGeneration();

  /** Fails when the phone could not delete the kept sign-in: `isOnPhone` stays true then. */
  async function forget() {
    changes.next();
    opened = null;
    unlockedUserId = null;
    await inTurn(() => keep.clear());
    isOnPhone = false;
  }

  return {
    /** As the phone said when it was last asked. */
    hasScreenLock: () => hasScreenLock,
    isOnPhone: () => isOnPhone,
    /** Whether the user has to unlock the phone's lock before the session can go on. */
    isWaiting: () => isOnPhone && isLocked && hasScreenLock,
    /** The kept sign-in, while it is open. */
    opened: () => opened,
    /**
     * The user whose sign-in was opened by the phone's lock. Null after a sign-in by password, although it is
     * open, too.
     */
    unlockedUserId: () => unlockedUserId,
    /** Returns a function that tells whether the same sign-in is still kept. */
    watch: () => changes.next(),
    forget,

    /** Looks for what an earlier app run has kept. */
    async find() {
      if (!(await keep.exists())) return;
      hasScreenLock = await keep.available();
      if (hasScreenLock) isOnPhone = true;
      else await forget();
    },

    /** Forgets the kept sign-in, because the user begins another one. */
    async beginAnew() {
      isLocked = false;
      await forget().catch(() => {});
      hasScreenLock = await keep.available().catch(() => false);
    },

    /** False when the phone did not take it; then nothing is kept. */
    async store(kept: KeptSignIn) {
      changes.next();
      opened = isLocked ? null : kept;
      try {
        await inTurn(() => keep.write(kept));
        isOnPhone = true;
        return true;
      } catch {
        await forget().catch(() => {});
        return false;
      }
    },

    lock() {
      locks.next();
      isLocked = true;
      opened = null;
      unlockedUserId = null;
    },

    /** Called when the service has refused the session. It may still be renewed, but `unlockedUserId` names nobody. */
    doubt() {
      unlockedUserId = null;
    },

    /** False when the user did not pass the phone's lock, or the app was locked again meanwhile. */
    async unlock() {
      const isSameLock = locks.next();
      if (!(await keep.unlock()) || !isSameLock()) return false;
      isLocked = false;
      // Read in turn, since a refresh may be storing its new token now, which makes the stored one worthless.
      const kept = await inTurn(async () => ((await keep.exists()) ? keep.read() : null));
      if (!isSameLock()) return false;
      opened = kept;
      unlockedUserId = kept?.userId ?? null;
      return true;
    },
  };
}
