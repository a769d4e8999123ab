/** Browsers give their cryptography only to pages from https or from this machine. */
export function browserCryptography(): SubtleCrypto {
  const { subtle } = globalThis.crypto;
  if (!subtle) throw new Error("Open the app at localhost or over https: this address has no cryptography.");
  return subtle;
}
