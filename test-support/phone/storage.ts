import type { StoragePorts } from "../../src/storage/keyed-connection";
import { createMemorySqlFiles, type MemorySqlFiles } from "./sql-engine";

export interface MemoryStorage extends StoragePorts {
  files: MemorySqlFiles;
  /** What the secure store keeps. */
  items: Map<string, string>;
  /** The same phone after the app was killed. */
  afterKill(): Promise<MemoryStorage>;
}

/** What encrypted databases stand on, in memory. Every new key is the same: 64 times the digit 7. */
export function createMemoryStorage(
  files = createMemorySqlFiles(),
  items = new Map<string, string>(),
): MemoryStorage {
  return {
    files,
    items,
    secureStore: {
      get: async (item) => items.get(item) ?? null,
      set: async (item, text) => void items.set(item, text),
      delete: async (item) => void items.delete(item),
    },
    afterKill: async () => createMemoryStorage(await files.afterKill(), items),
    crypto: { randomBytes: (count) => new Uint8Array(count).fill(0x77) },
  };
}

export const MEMORY_KEY = "7".repeat(64);
