import { parsedJson } from "../basics/json";
import type { DeviceLock, SecureStore } from "../platform/ports";
import { keptSignIn, type DeviceKeep } from "./session-records";

export interface DeviceKeepPorts {
  store: SecureStore;
  lock: DeviceLock;
  audience: string;
}

/** Keeps a sign-in where only the phone's own lock opens it. */
export function createDeviceKeep({ store, lock, audience }: DeviceKeepPorts): DeviceKeep {
  const vault = keptVault(
    {
      get: (item) => store.get(item, "screen-lock-only"),
      set: (item, text) => store.set(item, text, "screen-lock-only"),
      delete: (item) => store.delete(item, "screen-lock-only"),
    },
    audience,
  );
  let isUnlocked = false;

  return {
    ...vault,
    available: async () => (await lock.enrolledLevel()) !== "none",
    async unlock() {
      isUnlocked = false;
      isUnlocked = await lock.prompt({ message: "Unlock Pantrova", cancel: "Cancel" });
      return isUnlocked;
    },
    async read() {
      if (!isUnlocked) return null;
      isUnlocked = false;
      return vault.read();
    },
  };
}

/** Where a kept sign-in lies. A marker beside it tells that it is there, without opening it. */
export function keptVault(
  store: SecureStore,
  audience: string,
): Pick<DeviceKeep, "exists" | "read" | "write" | "clear"> {
  const item = `pantrova.keep.v1.${audience.replace(/[^\w.-]/g, "_")}`;
  const marker = `${item}.present`;

  // The marker is written last and deleted first, so that it never stands without a sign-in.
  async function clear() {
    await store.delete(marker);
    await store.delete(item);
  }

  return {
    exists: async () => (await store.get(marker)) === "1",
    async read() {
      const text = await store.get(item);
      if (text === null) return null;
      try {
        return keptSignIn(parsedJson(text), audience);
      } catch {
        await clear();
        return null;
      }
    },
    async write(kept) {
      await store.set(item, JSON.stringify(keptSignIn(kept, audience)));
      await store.set(marker, "1");
    },
    clear,
  };
}
