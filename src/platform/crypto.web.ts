import { bytesOf, hexOf } from "../basics/bytes";
import { browserCryptography } from "./browser-cryptography";
import type { Crypto } from "./ports";

export const crypto: Crypto = {
  randomBytes: (count) => globalThis.crypto.getRandomValues(new Uint8Array(count)),
  randomUuid: () => globalThis.crypto.randomUUID(),
  async sha256(content) {
    return hexOf(new Uint8Array(await browserCryptography().digest("SHA-256", bytesOf(content))));
  },
};
