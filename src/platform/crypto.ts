import { CryptoDigestAlgorithm, digest, getRandomValues, randomUUID } from "expo-crypto";
import { bytesOf, hexOf } from "../basics/bytes";
import type { Crypto } from "./ports";

export const crypto: Crypto = {
  randomBytes: (count) => getRandomValues(new Uint8Array(count)),
  randomUuid: () => randomUUID(),
  async sha256(content) {
    return hexOf(new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, bytesOf(content))));
  },
};
