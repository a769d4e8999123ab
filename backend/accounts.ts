import { randomUUID } from "node:crypto";
import { jwtVerify, SignJWT } from "jose";
import type { AssuranceLevel } from "../src/session/session-token";
import { isAuthenticatorCode } from "./authenticator";
import type { KeptState } from "./kept-state";
import { digestOf, isPassword, newSecret, passwordDigest, typedCodeDigest } from "./secrets";

const TOKEN_SECONDS = 3600;
/** Has the form of a password's digest, and fits no password. */
const NOBODYS_DIGEST = `${"0".repeat(32)}:${"0".repeat(64)}`;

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
  userId: string;
  aal: AssuranceLevel;
  /** Digests of the next refresh token and the one before it, which comes again if the reply was lost. */
  refreshDigests: string[];
}

export type Accounts = ReturnType<typeof createAccounts>;

/** Everybody who can sign in, and every sign-in that has not ended. */
export function createAccounts({ records }: KeptState, now: () => number) {
  const accounts = records<Account>("account");
  const signIns = records<SignIn>("sign-in");
  const secrets = records<string>("secret");
  if (!secrets.has("tokens")) secrets.set("tokens", newSecret());
  const tokenKey = Buffer.from(secrets.get("tokens")!, "hex");

  /** A new access token and a new refresh token, in the form that the sign-in service gives them. */
  async function grant(signIn: SignIn) {
    const { id, userId, aal } = signIn;
    const refreshToken = newSecret();
    signIn.refreshDigests = [digestOf(refreshToken), ...signIn.refreshDigests].slice(0, 2);
    const issuedAt = Math.floor(now() / 1000);
    const accessToken = await new SignJWT({ aal, session_id: id, role: "authenticated" })
      .setProtectedHeader({ alg: "HS256" })
      .setSubject(userId)
      .setAudience("authenticated")
      .setIssuedAt(issuedAt)
      .setExpirationTime(issuedAt + TOKEN_SECONDS)
      .sign(tokenKey);
    return {
      access_token: accessToken,
      token_type: "bearer",
      expires_in: TOKEN_SECONDS,
      refresh_token: refreshToken,
      user: { id: userId },
    };
  }

  /** What the token says; undefined when it is none of ours or has expired. */
  async function claimsOf(token: string) {
    try {
      return (await jwtVerify(token, tokenKey, { currentDate: new Date(now()) })).payload;
    } catch {
      return undefined;
    }
  }

  return {
    grant,
    byId: (id: string) => accounts.get(id),
    of: ({ userId }: SignIn) => accounts.get(userId)!,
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
      const signIn: SignIn = { id: randomUUID(), userId: account.id, aal: "aal1", refreshDigests: [] };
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

    claimsOf,
    /** Whose token it is: undefined when it is none of ours or has expired, null when that sign-in has ended. */
    async byToken(token: string) {
      const claims = await claimsOf(token);
      return claims && (signIns.get(String(claims["session_id"])) ?? null);
    },

    end: (signIn: SignIn) => signIns.delete(signIn.id),

    /** Ends every sign-in of the account, and tells how many there were. */
    endAll(account: Account) {
      const ended = Array.from(signIns.values()).filter(({ userId }) => userId === account.id);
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

    /** Takes equally long when there is no such account, or strangers would learn from the time who has one. */
    hasPassword: (account: Account | undefined, password: string) =>
      isPassword(password, account?.passwordDigest ?? NOBODYS_DIGEST),
  };
}
