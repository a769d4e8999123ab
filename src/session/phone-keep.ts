import { createGeneration } from "../basics/generation";
import type { InTurn } from "../basics/turns";
import type { DeviceKeep, KeptSignIn } from "./session-records";

export type PhoneKeep = ReturnType<typeof createPhoneKeep>;

/**
 * The kept sign-in as the session uses it: stored behind the phone's lock, and open in memory from
 * an unlock to the next lock alone. Memory changes at once and storage in turn, so that a refresh
 * which ends while a sign-out clears brings nothing back.
 */
export function createPhoneKeep(keep: DeviceKeep, inTurn: InTurn) {
  let opened: KeptSignIn | null = null;
  let unlockedUserId: string | null = null;
  let isLocked = true;
  let isOnPhone = false;
  let hasScreenLock = false;
  const changes = createGeneration();
  const locks = createGeneration();

  /** Fails when the phone does not clear it: then it is still there. */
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
    /** Only an unlock leads to the session now. */
    isWaiting: () => isOnPhone && isLocked && hasScreenLock,
    /** The kept sign-in, while it is open. */
    opened: () => opened,
    /** Whose sign-in the phone's lock opened. One that has just begun is open too, but not by that lock. */
    unlockedUserId: () => unlockedUserId,
    /** Returns the question whether the same sign-in is still kept. */
    watch: () => changes.next(),
    forget,

    /** Looks for what an earlier app run has kept. */
    async find() {
      if (!(await keep.exists())) return;
      hasScreenLock = await keep.available();
      if (hasScreenLock) isOnPhone = true;
      else await forget();
    },

    /** Makes way for another sign-in. */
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

    /** For when the service refused the session: it may be renewed, but the lock vouches for nobody any more. */
    doubt() {
      unlockedUserId = null;
    },

    /** False when the user did not pass the phone's lock, or the app was locked again meanwhile. */
    async unlock() {
      const isSameLock = locks.next();
      if (!(await keep.unlock()) || !isSameLock()) return false;
      isLocked = false;
      // In turn: a refresh may be storing the next token, which makes this one worthless.
      const kept = await inTurn(async () => ((await keep.exists()) ? keep.read() : null));
      if (!isSameLock()) return false;
      opened = kept;
      unlockedUserId = kept?.userId ?? null;
      return true;
    },
  };
}
