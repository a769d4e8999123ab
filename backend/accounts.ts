import { randomUUID } from "node:crypto";
import { jwtVerify, SignJWT } from "jose";
import type { AssuranceLevel } from "../src/session/session-records";
import { isAuthenticatorCode } from "./authenticator";
import { digestOf, isPassword, newSecret, passwordDigest, typedCodeDigest } from "./secrets";

const TOKEN_SECONDS = 3600;

export interface Factor {
  id: string;
  status: "verified" | "unverified";
  secret: string;
}

export interface Account {
  id: string;
  /** An e-mail address or a phone number. */
  contact: string;
  passwordDigest: string;
  factors: Factor[];
  backupCodeDigests: Set<string>;
}

/** One sign-in on one device. */
export interface SignIn {
  id: string;
  account: Account;
  aal: AssuranceLevel;
  /** The refresh token to come next, and the one before it: its reply may have been lost. */
  refreshDigests: string[];
}

export type Accounts = ReturnType<typeof createAccounts>;

/** Everybody who can sign in, and every sign-in that has not ended. */
export function createAccounts(now: () => number) {
  const accounts = new Map<string, Account>();
  const signIns = new Map<string, SignIn>();
  const tokenKey = Buffer.from(newSecret(), "hex");

  /** A new access token and a new refresh token, in the form that the sign-in service gives them. */
  async function grant(signIn: SignIn) {
    const { id, account, aal } = signIn;
    const refreshToken = newSecret();
    signIn.refreshDigests = [digestOf(refreshToken), ...signIn.refreshDigests].slice(0, 2);
    const issuedAt = Math.floor(now() / 1000);
    const accessToken = await new SignJWT({ aal, session_id: id })
      .setProtectedHeader({ alg: "HS256" })
      .setSubject(account.id)
      .setIssuedAt(issuedAt)
      .setExpirationTime(issuedAt + TOKEN_SECONDS)
      .sign(tokenKey);
    return {
      access_token: accessToken,
      token_type: "bearer",
      expires_in: TOKEN_SECONDS,
      refresh_token: refreshToken,
      user: { id: account.id },
    };
  }

  return {
    grant,
    byId: (id: string) => accounts.get(id),
    byContact: (contact: string) =>
      Array.from(accounts.values()).find((account) => account.contact === contact),

    async create(contact: string, password: string, id: string = randomUUID()) {
      const account: Account = {
        id,
        contact,
        passwordDigest: await passwordDigest(password),
        factors: [],
        backupCodeDigests: new Set(),
      };
      accounts.set(id, account);
      return account;
    },

    signIn(account: Account) {
      const signIn: SignIn = { id: randomUUID(), account, aal: "aal1", refreshDigests: [] };
      signIns.set(signIn.id, signIn);
      return signIn;
    },

    /** The sign-in that the refresh token continues. */
    refreshed(refreshToken: string) {
      const digest = digestOf(refreshToken);
      const signIn = Array.from(signIns.values()).find(({ refreshDigests }) =>
        refreshDigests.includes(digest),
      );
      if (signIn) signIn.refreshDigests = [digest];
      return signIn;
    },

    /** Whose token it is: undefined when it is none of ours or has expired, null when that sign-in has ended. */
    async byToken(token: string) {
      try {
        const { payload } = await jwtVerify(token, tokenKey, { currentDate: new Date(now()) });
        return signIns.get(String(payload["session_id"])) ?? null;
      } catch {
        return undefined;
      }
    },

    end: (signIn: SignIn) => signIns.delete(signIn.id),

    /** Ends every sign-in of the account, and tells how many there were. */
    endAll(account: Account) {
      const ended = Array.from(signIns.values()).filter((signIn) => signIn.account === account);
      for (const { id } of ended) signIns.delete(id);
      return ended.length;
    },

    /** Takes the account's authenticators away, and tells how many there were. */
    removeFactors: (account: Account) => account.factors.splice(0).length,

    /** A code of a verified authenticator, or a backup code, which is then spent. */
    passesSecondFactor(account: Account, code: string) {
      const isCurrent = account.factors.some(
        ({ status, secret }) => status === "verified" && isAuthenticatorCode(secret, code.trim(), now()),
      );
      return isCurrent || account.backupCodeDigests.delete(typedCodeDigest(code));
    },

    hasPassword: (account: Account, password: string) => isPassword(password, account.passwordDigest),
  };
}
