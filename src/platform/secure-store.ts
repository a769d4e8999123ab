import { deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";
import { createTurns } from "../basics/turns";
import { deviceLock } from "./device-lock";
import type { SecureStore } from "./ports";

/** Names every item that needs a screen lock, so that all of them go when the lock has gone. */
const LOCKED_ITEMS = "pantrova.screen-lock-items";
/** Comes and goes with every text that is kept. */
const PROBE = "pantrova.written";
const inTurn = createTurns();

/**
 * Android keeps the app's storage sealed until the phone is first unlocked, so two of the three
 * classes are one. It knows nothing of the third: what needs a screen lock is refused here.
 */
export const secureStore: SecureStore = {
  async get(item, itemClass) {
    if (itemClass === "screen-lock-only" && !(await hasScreenLock())) {
      await deleteLockedItems();
      return null;
    }
    return getItemAsync(item);
  },
  set: (item, text, itemClass) =>
    inTurn(async () => {
      if (itemClass === "screen-lock-only") {
        if (!(await hasScreenLock())) {
          throw new Error("This phone has no screen lock to keep the item under.");
        }
        await rememberLockedItem(item);
      }
      await setForGood(item, text);
    }),
  delete: (item) => deleteItemAsync(item),
};

/**
 * A text that a full disk refuses stays in memory, and the package calls it kept. It does tell when a
 * deletion was refused, which writes the same file again, with all its texts.
 */
async function setForGood(item: string, text: string) {
  await setItemAsync(PROBE, "1");
  await setItemAsync(item, text);
  await deleteItemAsync(PROBE);
}

async function hasScreenLock(): Promise<boolean> {
  return (await deviceLock.enrolledLevel()) !== "none";
}

async function lockedItems(): Promise<string[]> {
  return JSON.parse((await getItemAsync(LOCKED_ITEMS)) ?? "[]") as string[];
}

async function rememberLockedItem(item: string) {
  const items = await lockedItems();
  if (!items.includes(item)) await setForGood(LOCKED_ITEMS, JSON.stringify([...items, item]));
}

async function deleteLockedItems() {
  for (const item of await lockedItems()) await deleteItemAsync(item);
}
