import { createHmac, randomBytes } from "node:crypto";

const BASE32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
const STEP_MS = 30_000;

export function newAuthenticatorSecret(): string {
  return Array.from(randomBytes(32), (byte) => BASE32[byte % BASE32.length]).join("");
}

/** The six digits that an authenticator shows at this time, in milliseconds. */
export function authenticatorCode(secret: string, time: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(Math.floor(time / STEP_MS)));
  const digest = createHmac("sha1", bytesOf(secret)).update(counter).digest();
  const place = digest[digest.length - 1]! & 15;
  return String((digest.readUInt32BE(place) & 0x7fffffff) % 1_000_000).padStart(6, "0");
}

/** The code before and the one after count as well: people type slowly, and clocks differ. */
export function isAuthenticatorCode(secret: string, code: string, time: number): boolean {
  return [0, -STEP_MS, STEP_MS].some((difference) => authenticatorCode(secret, time + difference) === code);
}

function bytesOf(secret: string): Buffer {
  const bits = Array.from(secret, (letter) => BASE32.indexOf(letter).toString(2).padStart(5, "0")).join("");
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => parseInt(byte, 2)));
}
