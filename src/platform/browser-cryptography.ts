/** Browsers keep their cryptography from pages that came over an open connection. */
export function browserCryptography(): SubtleCrypto {
  const { subtle } = globalThis.crypto;
  if (!subtle) throw new Error("Open the app at localhost or over https: this address has no cryptography.");
  return subtle;
}
