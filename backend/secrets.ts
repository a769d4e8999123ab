import { createHash, randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from "node:crypto";
import { promisify } from "node:util";

const derive = promisify<string, string, number, ScryptOptions, Buffer>(scrypt);
/** Digits and capitals that are not mistaken for one another. */
const LETTERS = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";

// Passwords, codes and tokens are stored as digests only. A password is guessed more easily than the random others,
// so its digest takes long to work out.

export function digestOf(secret: string): string {
  return createHash("sha256").update(secret).digest("hex");
}

export async function passwordDigest(password: string, salt = newSecret(16)): Promise<string> {
  return `${salt}:${(await derive(password, salt, 32, { cost: 4096 })).toString("hex")}`;
}

export async function isPassword(password: string, digest: string): Promise<boolean> {
  const [salt] = digest.split(":");
  return timingSafeEqual(Buffer.from(await passwordDigest(password, salt)), Buffer.from(digest));
}

export function newSecret(bytes = 32): string {
  return randomBytes(bytes).toString("hex");
}

/** A code for people, in groups: "TRVK-3816-5274" has three of four. */
export function newCode(groups: number, groupLength: number): string {
  const group = () => Array.from(randomBytes(groupLength), (byte) => LETTERS[byte % LETTERS.length]).join("");
  return Array.from({ length: groups }, group).join("-");
}

/** The digest of a code as somebody has typed it. Codes have no O, I or L, so these were read from a 0 or a 1. */
export function typedCodeDigest(code: string): string {
  const typed = code.toUpperCase().replace(/[\s-]/g, "");
  return digestOf(typed.replace(/O/g, "0").replace(/[IL]/g, "1"));
}
