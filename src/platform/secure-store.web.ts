import { bytesOf } from "../basics/bytes";
import { browserCryptography } from "./browser-cryptography";
import { hasBrowserLock } from "./browser-lock";
import { done, inBrowserTable } from "./browser-storage";
import type { SecureStore } from "./ports";

const KEY_NAME = "secure-store";

interface SealedItem {
  iv: Uint8Array<ArrayBuffer>;
  sealed: ArrayBuffer;
}

/**
 * Texts are sealed under a key that the browser uses for this page but never hands out, so that a
 * copy of the browser's files gives no token away. Items that need a screen lock are refused where
 * nothing stands in for it.
 */
export const secureStore: SecureStore = {
  async get(item, itemClass) {
    if (itemClass === "screen-lock-only" && !hasBrowserLock) return null;
    const found: SealedItem | undefined = await inBrowserTable("secrets", "readonly", (table) =>
      done(table.get(item)),
    );
    if (!found) return null;
    const text = await browserCryptography().decrypt(cipher(item, found.iv), await storeKey(), found.sealed);
    return new TextDecoder().decode(text);
  },
  async set(item, text, itemClass) {
    if (itemClass === "screen-lock-only" && !hasBrowserLock)
      throw new Error("A browser has no screen lock to keep the item under.");
    const iv = globalThis.crypto.getRandomValues(new Uint8Array(12));
    const sealed = await browserCryptography().encrypt(cipher(item, iv), await storeKey(), bytesOf(text));
    const kept: SealedItem = { iv, sealed };
    await inBrowserTable("secrets", "readwrite", (table) => done(table.put(kept, item)));
  },
  async delete(item) {
    await inBrowserTable("secrets", "readwrite", (table) => done(table.delete(item)));
  },
};

/** The item's name is sealed with it: a text moved to another name no longer opens. */
function cipher(item: string, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  return { name: "AES-GCM", iv, additionalData: bytesOf(item) };
}

/** The one key of this browser. Tabs that start together each bring one, and all take the first. */
async function storeKey(): Promise<CryptoKey> {
  const kept: CryptoKey | undefined = await inBrowserTable("keys", "readonly", (table) =>
    done(table.get(KEY_NAME)),
  );
  if (kept) return kept;
  const made = await browserCryptography().generateKey({ name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
  return inBrowserTable("keys", "readwrite", async (table) => {
    const first: CryptoKey | undefined = await done(table.get(KEY_NAME));
    if (first) return first;
    await done(table.put(made, KEY_NAME));
    return made;
  });
}
