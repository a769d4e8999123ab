import { createTurns } from "../basics/turns";
import type { DeviceLock, SecureStore } from "./ports";
import { createTwoCopies, type Seal, type SealedTexts } from "./two-copies";

/**
 * A phone's key of their own for these texts: a failed write can destroy all texts under the same key, and
 * the databases' keys must not be among them.
 */
const APART: Seal = { keychainService: "pantrova.texts" };
/** Names every item that needs a screen lock, so that all of them go when the lock has gone. */
const LOCKED_ITEMS = "pantrova.screen-lock-items";
/** Written before every text and deleted after it: that deletion fails on a full disk (`forGood`). */
const PROBE = "pantrova.written";

const pauseFor = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Android opens the app's storage only after the phone's first unlock, so "default" and "after-unlock" are
 * the same there. It has nothing like "screen-lock-only": this store itself refuses such items without a
 * screen lock.
 */
export function createSecureStore(
  texts: SealedTexts,
  lock: Pick<DeviceLock, "enrolledLevel">,
  pause: (ms: number) => Promise<unknown> = pauseFor,
): SecureStore {
  const inTurn = createTurns();
  const twoCopies = createTwoCopies(texts, pause);

  const hasScreenLock = async () => (await lock.enrolledLevel()) !== "none";

  /** Earlier releases kept these texts under the same phone's key as the databases' keys. */
  const read = async (item: string) => (await texts.getItemAsync(item, APART)) ?? texts.getItemAsync(item);

  async function write(item: string, text: string) {
    await forGood(() => texts.setItemAsync(item, text, APART));
    await texts.deleteItemAsync(item);
  }

  /**
   * Deletes the copy of an earlier release first. If only the newer text were deleted, `read` would find the
   * old one.
   */
  async function remove(item: string) {
    await twoCopies.delete(item);
    await texts.deleteItemAsync(item, APART);
  }

  /**
   * On a full disk a new text stays in memory, and yet the package reports it as kept. It does report a
   * deletion that the disk refused. Deleting the probe writes the file with all its texts again, so a full
   * disk shows there.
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
