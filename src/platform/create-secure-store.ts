import { createTurns } from "../basics/turns";
import type { DeviceLock, SecureStore } from "./ports";
import { createTwoCopies, type Seal, type SealedTexts } from "./two-copies";

/** Apart from the databases' keys: a write that fails can cost whatever the same key of the phone has sealed. */
const APART: Seal = { keychainService: "pantrova.texts" };
/** Names every item that needs a screen lock, so that all of them go when the lock has gone. */
const LOCKED_ITEMS = "pantrova.screen-lock-items";
/** Written before every text and deleted after it: that deletion fails on a full disk (`forGood`). */
const PROBE = "pantrova.written";

const pauseFor = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Android keeps the app's storage sealed until the phone is first unlocked, so two of the classes are one. It knows
 * nothing of the third: what needs a screen lock is refused here.
 */
export function createSecureStore(
  texts: SealedTexts,
  lock: Pick<DeviceLock, "enrolledLevel">,
  pause: (ms: number) => Promise<unknown> = pauseFor,
): SecureStore {
  const inTurn = createTurns();
  const twoCopies = createTwoCopies(texts, pause);

  const hasScreenLock = async () => (await lock.enrolledLevel()) !== "none";

  /** Earlier releases have left texts among the databases' keys. */
  const read = async (item: string) => (await texts.getItemAsync(item, APART)) ?? texts.getItemAsync(item);

  async function write(item: string, text: string) {
    await forGood(() => texts.setItemAsync(item, text, APART));
    await texts.deleteItemAsync(item);
  }

  /** The older text first: it must not come back in the newer one's place. */
  async function remove(item: string) {
    await twoCopies.delete(item);
    await texts.deleteItemAsync(item, APART);
  }

  /**
   * A text that a full disk refuses stays in memory, and the package calls it kept. It does tell when a
   * deletion was refused, which writes the same file again, with all its texts.
   */
  async function forGood(work: () => Promise<void>) {
    await texts.setItemAsync(PROBE, "1", APART);
    await work();
    await texts.deleteItemAsync(PROBE, APART);
  }

  const lockedItems = async () => JSON.parse((await read(LOCKED_ITEMS)) ?? "[]") as string[];

  async function rememberLockedItem(item: string) {
    const items = await lockedItems();
    if (!items.includes(item)) await write(LOCKED_ITEMS, JSON.stringify([...items, item]));
  }

  return {
    async get(item, itemClass) {
      if (itemClass === "irreplaceable") return inTurn(() => twoCopies.get(item));
      if (itemClass === "screen-lock-only" && !(await hasScreenLock())) {
        await inTurn(async () => {
          for (const locked of new Set([item, ...(await lockedItems())])) await remove(locked);
        });
        return null;
      }
      return read(item);
    },
    set: (item, text, itemClass) =>
      inTurn(async () => {
        if (itemClass === "irreplaceable") return forGood(() => twoCopies.set(item, text));
        if (itemClass === "screen-lock-only") {
          if (!(await hasScreenLock())) {
            throw new Error("This phone has no screen lock to keep the item under.");
          }
          await rememberLockedItem(item);
        }
        return write(item, text);
      }),
    delete: (item) => inTurn(() => remove(item)),
  };
}
