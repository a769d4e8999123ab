import { base64Url } from "../basics/bytes";
import { SessionFailure } from "./session-failure";
import type { AuthenticatorFactor, BackupCodePort, SessionPort } from "./session-records";
import { sessionFromToken, type AssuranceLevel, type Session } from "./session-token";

const USER_ID = "aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa";
const FIRST_FACTOR_ID = "bbbbbbbb-bbbb-bbbb-bbbb-bbbbbbbbbbbb";
const NEW_FACTOR_ID = "dddddddd-dddd-dddd-dddd-dddddddddddd";
const SECRET = "KQDWTRVZNBHXGCYJFU";

export const SAMPLE_BACKUP_CODES: readonly string[] = Object.freeze([
  "NARRA-20417",
  "MOLAV-38562",
  "IPIL7-91034",
  "KAMAG-55218",
  "ACACI-70946",
  "TALIS-12683",
  "BANAB-46079",
  "DITA9-83125",
  "LAUAN-09751",
  "YAKAL-64390",
]);

/** Whom the account setup can be tried out with, once for each contact in an app run. */
export const SAMPLE_SETUP = Object.freeze({
  phone: "+639000000001",
  email: "office@hauling.example",
  code: "TRVK-3816-5274",
});

export interface SampleSignInOptions {
  /** The one code that the sample authenticator ever shows. */
  authenticatorCode: string;
  /** In milliseconds. */
  now?: () => number;
}

/** One sample user on this device alone, who signs in with anything and has an authenticator already. */
export function previewSession({ authenticatorCode, now = Date.now }: SampleSignInOptions) {
  let factors: readonly AuthenticatorFactor[] = [{ id: FIRST_FACTOR_ID, status: "verified" }];
  const usedCodes = new Set<string>();

  function sampleSession(aal: AssuranceLevel): Session {
    const payload = { sub: USER_ID, aal, exp: Math.floor(now() / 1000) + 3600 };
    const parts = [{ alg: "none", typ: "JWT" }, payload].map((part) => base64Url(JSON.stringify(part)));
    return sessionFromToken([...parts, "unsigned"].join("."));
  }

  const port: SessionPort = {
    signin: async () => sampleSession("aal1"),
    inspect: async () => factors,
    challenge: async (_, factorId) => factorId,
    async verify(_, factorId, __, code) {
      if (code !== authenticatorCode) throw new SessionFailure("rejected");
      factors = factors.map((factor) =>
        factor.id === factorId ? { ...factor, status: "verified" } : factor,
      );
      return sampleSession("aal2");
    },
    async enroll() {
      factors = [...factors, { id: NEW_FACTOR_ID, status: "unverified" }];
      const uri = `otpauth://totp/Pantrova:sample?secret=${SECRET}&issuer=Pantrova`;
      return { factorId: NEW_FACTOR_ID, secret: SECRET, uri };
    },
    async unenroll(_, factorId) {
      factors = factors.filter(({ id }) => id !== factorId);
    },
    logout: async () => {},
  };

  const backupCodes: BackupCodePort = {
    async issue() {
      usedCodes.clear();
      return SAMPLE_BACKUP_CODES;
    },
    async use(_, code) {
      const entered = code.trim().toUpperCase();
      if (!SAMPLE_BACKUP_CODES.includes(entered) || usedCodes.has(entered)) return "refused";
      usedCodes.add(entered);
      factors = [];
      return "reset";
    },
  };

  return { port, backupCodes };
}
