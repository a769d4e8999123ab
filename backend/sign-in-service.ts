import { randomUUID } from "node:crypto";
import { Hono } from "hono";
import type { Accounts, Factor, SignIn } from "./accounts";
import { isAuthenticatorCode, newAuthenticatorSecret } from "./authenticator";
import type { GoogleAccounts } from "./google-accounts";
import { bodyOf, textOf, tokenOf } from "./requests";

const CHALLENGE_MS = 300_000;

export interface SignInServiceOptions {
  accounts: Accounts;
  google: GoogleAccounts;
  publishableKey: string;
  now(): number;
}

/** The service that says who somebody is: by password, Google account or refresh token, then by authenticator. */
export function createSignInService({ accounts, google, publishableKey, now }: SignInServiceOptions) {
  const service = new Hono<{ Variables: { signIn: SignIn } }>();
  const challenges = new Map<string, { factor: Factor; expiresAt: number }>();

  service.use(async (context, next) => {
    if (context.req.header("apikey") !== publishableKey) return context.json({ code: "no_api_key" }, 401);
    return next();
  });

  service.post("/token", async (context) => {
    const body = await bodyOf(context);
    switch (context.req.query("grant_type")) {
      case "password": {
        const account = accounts.byContact(textOf(body["email"] ?? body["phone"]));
        const isTheirs = await accounts.hasPassword(account, textOf(body["password"]));
        if (!account || !isTheirs) return context.json({ error_code: "invalid_credentials" }, 400);
        return context.json(await accounts.grant(accounts.signIn(account)));
      }
      case "id_token": {
        const email = await google.emailOf(textOf(body["id_token"]));
        if (!email) return context.json({ error_code: "bad_id_token" }, 400);
        const account = accounts.byContact(email);
        if (!account) return context.json({ error_code: "signup_disabled" }, 422);
        return context.json(await accounts.grant(accounts.signIn(account)));
      }
      case "refresh_token": {
        const signIn = accounts.refreshed(textOf(body["refresh_token"]));
        if (!signIn) return context.json({ error_code: "refresh_token_not_found" }, 400);
        return context.json(await accounts.grant(signIn));
      }
      default:
        return context.json({ error_code: "unsupported_grant_type" }, 400);
    }
  });

  // Everything below is asked by somebody who has signed in.
  service.use(async (context, next) => {
    const signIn = await accounts.byToken(tokenOf(context));
    if (signIn === undefined) return context.json({ error_code: "bad_jwt" }, 401);
    if (signIn === null) return context.json({ error_code: "session_not_found" }, 403);
    context.set("signIn", signIn);
    return next();
  });

  service.get("/user", (context) => {
    const { id, factors } = accounts.of(context.get("signIn"));
    const listed = factors.map((factor) => ({ id: factor.id, status: factor.status, factor_type: "totp" }));
    return context.json({ id, is_anonymous: false, factors: listed });
  });

  service.post("/factors", (context) => {
    const account = accounts.of(context.get("signIn"));
    const factor: Factor = { id: randomUUID(), status: "unverified", secret: newAuthenticatorSecret() };
    account.factors.push(factor);
    const uri = `otpauth://totp/Pantrova:${encodeURIComponent(account.contact)}?secret=${factor.secret}&issuer=Pantrova`;
    return context.json({ id: factor.id, type: "totp", totp: { secret: factor.secret, uri } });
  });

  service.delete("/factors/:id", (context) => {
    const signIn = context.get("signIn");
    const account = accounts.of(signIn);
    const place = account.factors.findIndex(({ id }) => id === context.req.param("id"));
    const factor = account.factors[place];
    if (!factor) return context.json({ error_code: "mfa_factor_not_found" }, 404);
    if (factor.status === "verified" && signIn.aal !== "aal2")
      return context.json({ error_code: "insufficient_aal" }, 422);
    account.factors.splice(place, 1);
    return context.json({ id: factor.id });
  });

  service.post("/factors/:id/challenge", (context) => {
    const { factors } = accounts.of(context.get("signIn"));
    const factor = factors.find(({ id }) => id === context.req.param("id"));
    if (!factor) return context.json({ error_code: "mfa_factor_not_found" }, 404);
    const id = randomUUID();
    challenges.set(id, { factor, expiresAt: now() + CHALLENGE_MS });
    return context.json({ id });
  });

  service.post("/factors/:id/verify", async (context) => {
    const body = await bodyOf(context);
    const signIn = context.get("signIn");
    const challenge = challenges.get(textOf(body["challenge_id"]));
    const factor = accounts.of(signIn).factors.find(({ id }) => id === context.req.param("id"));
    if (!factor || challenge?.factor !== factor || challenge.expiresAt <= now())
      return context.json({ error_code: "mfa_challenge_expired" }, 422);
    if (!isAuthenticatorCode(factor.secret, textOf(body["code"]), now()))
      return context.json({ error_code: "mfa_verification_failed" }, 422);
    challenges.delete(textOf(body["challenge_id"]));
    factor.status = "verified";
    signIn.aal = "aal2";
    return context.json(await accounts.grant(signIn));
  });

  service.post("/logout", (context) => {
    accounts.end(context.get("signIn"));
    return context.body(null, 204);
  });

  return service;
}
