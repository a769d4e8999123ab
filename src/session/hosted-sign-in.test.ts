/*
 * Pins down what the session port sends to the sign-in service and how it reads what comes back.
 * `port` gives one fixed answer and notes each request, and `OPERATIONS` lets the tables call an
 * operation by name with fixed arguments. The tables go from good answers to failing statuses and
 * then to answers that arrive with 200 but must not be believed. The last tests cover what leaks
 * from a failure, what is refused before sending, and which settings are refused at construction.
 */
import { inspect } from "node:util";
import { expect, test } from "vitest";
import { token, USER } from "../../test-support/sign-in/tokens";
import { createSessionPort } from "./hosted-sign-in";
import { SessionFailure, type SessionFailureReason } from "./session-failure";
import { sessionFromToken } from "./session-token";

const URL = "https://abc123.supabase.co";
const KEY = "sb_publishable_a-1_B";
const FACTOR = "00000000-0000-4000-8000-0000000000fa";
const REFRESH = "refresh-1234";
const session = sessionFromToken(token());
const grant = { access_token: token({ aal: "aal2" }), refresh_token: REFRESH };

/** A service that gives one answer, and remembers what it was asked. */
function port(status: number, body: unknown = null) {
  const asked: [method: string, address: string, body: unknown, headers: unknown][] = [];
  const service = createSessionPort({
    url: URL,
    publishableKey: KEY,
    now: () => 1234,
    async fetcher(address, { method = "", headers, body: sent }) {
      // Parsed again, so that the order of keys does not count. A request without a body gives
      // undefined, which the table of requests keeps apart from an empty `{}`.
      asked.push([method, address, typeof sent === "string" ? JSON.parse(sent) : undefined, headers]);
      // A `Response` with status 204 must have no body, or its constructor throws. Text goes out
      // as it is, so `<html>` makes an answer that is not JSON.
      return new Response(status === 204 ? null : typeof body === "string" ? body : JSON.stringify(body), {
        status,
      });
    },
  });
  return { ...service, asked };
}
type Port = ReturnType<typeof port>;

const OPERATIONS = {
  signin: (p: Port) => p.signin({ kind: "phone", value: "+639171234567", password: "secret" }),
  google: (p: Port) => p.google("a.b.c"),
  refresh: (p: Port) => p.refresh(REFRESH),
  inspect: (p: Port) => p.inspect(session),
  challenge: (p: Port) => p.challenge(session, FACTOR),
  verify: (p: Port) => p.verify(session, FACTOR, FACTOR, "123456"),
  enroll: (p: Port) => p.enroll(session),
  unenroll: (p: Port) => p.unenroll(session, FACTOR),
  logout: (p: Port) => p.logout(session),
};

const enrolled = { id: FACTOR, totp: { secret: "ABCDEFGHIJKLMNOP==", uri: "otpauth://totp/Pantrova" } };
const granted = { ...sessionFromToken(grant.access_token), refresh: REFRESH };

// Each row holds the operation, its request, the body sent, the service's answer and what the
// caller gets. Of a factor only the id and status are passed on. The name sent by `enroll` ends in
// 1234, the reading of the fixed clock.
test.each([
  [
    "signin",
    "POST token?grant_type=password",
    { phone: "+639171234567", password: "secret" },
    grant,
    granted,
  ],
  ["google", "POST token?grant_type=id_token", { provider: "google", id_token: "a.b.c" }, grant, granted],
  ["refresh", "POST token?grant_type=refresh_token", { refresh_token: REFRESH }, grant, granted],
  [
    "inspect",
    "GET user",
    undefined,
    { id: USER, factors: [{ id: FACTOR, factor_type: "totp", status: "unverified", friendly_name: "x" }] },
    [{ id: FACTOR, status: "unverified" }],
  ],
  ["challenge", `POST factors/${FACTOR}/challenge`, {}, { id: FACTOR }, FACTOR],
  ["verify", `POST factors/${FACTOR}/verify`, { challenge_id: FACTOR, code: "123456" }, grant, granted],
  [
    "enroll",
    "POST factors",
    { factor_type: "totp", friendly_name: "Pantrova 1234" },
    enrolled,
    { factorId: FACTOR, ...enrolled.totp },
  ],
  ["unenroll", `DELETE factors/${FACTOR}`, undefined, {}, undefined],
  ["logout", "POST logout?scope=local", {}, null, undefined],
] as const)("%s asks the service once, and reads its answer", async (name, request, body, reply, result) => {
  const service = port(name === "logout" ? 204 : 200, reply);
  await expect(OPERATIONS[name](service)).resolves.toEqual(result);
  const [method, path] = request.split(" ");
  const headers: Record<string, string> = { apikey: KEY, "Content-Type": "application/json" };
  // These three are how a session is obtained, so they carry the public key alone; the others act
  // for a session and send its token.
  if (!["signin", "google", "refresh"].includes(name)) headers["Authorization"] = `Bearer ${session.token}`;
  // The list must have exactly one entry, so a request sent twice fails here.
  expect(service.asked).toEqual([[method, `${URL}/auth/v1/${path}`, body, headers]]);
});

const signupDisabled = { error_code: "signup_disabled" };
const gone = { error_code: "session_not_found" };
/**
 * For each status, the failure's reason when it answers a sign-in, a refresh, the reading of the user, the
 * removal of an authenticator, and a sign-out.
 */
const REASONS: [status: number, body: unknown, ...(SessionFailureReason | undefined)[]][] = [
  [204, null, "unknown", "unknown", "unknown", undefined, undefined],
  [200, "<html>", "unknown", "unknown", "unknown", "unknown", "unknown"],
  [400, {}, "rejected", "expired", "rejected", "rejected", "rejected"],
  [401, {}, "unknown", "expired", "expired", "unknown", "expired"],
  [403, gone, "unknown", "expired", "expired", "unknown", "expired"],
  [403, "<html>", "unknown", "expired", "unknown", "unknown", "unknown"],
  [408, {}, "unknown", "unknown", "unknown", "unknown", "unknown"],
  [418, {}, "unknown", "expired", "unknown", "unknown", "unknown"],
  [422, signupDisabled, "no_account", "expired", "no_account", "no_account", "no_account"],
  [422, {}, "rejected", "expired", "rejected", "rejected", "rejected"],
  [429, {}, "rejected", "unknown", "rejected", "rejected", "rejected"],
  [500, {}, "unknown", "unknown", "unknown", "unknown", "unknown"],
];
// A refresh reads the 4xx statuses here as expired, except 408 and 429, which leave it unknown
// whether the refresh token still holds. For the user and the sign-out, a 403 means expired only
// with a code such as `session_not_found`; a bare page with that status stays unknown. An
// undefined reason stands for success.
test.each(REASONS)("status %i with %j means %s, %s, %s, %s and %s", async (status, body, ...reasons) => {
  const names = ["signin", "refresh", "inspect", "unenroll", "logout"] as const;
  for (const [place, name] of names.entries()) {
    const outcome = OPERATIONS[name](port(status, body));
    if (reasons[place]) await expect(outcome).rejects.toEqual(new SessionFailure(reasons[place]));
    else await expect(outcome).resolves.toBeUndefined();
  }
});

const otherUser = token({ aal: "aal2", sub: FACTOR });
const factor = { id: FACTOR, factor_type: "totp", status: "verified" };
// These answers look nearly right. `verify` must bring a token that has reached `aal2` and belongs
// to the same user: `token()` fails the first, and `otherUser`, which has `aal2`, fails the
// second. A sign-out is done with 204, not with 200 and a body.
test.each([
  ["refresh", { access_token: grant.access_token }],
  ["signin", { ...grant, access_token: "token" }],
  ["verify", { ...grant, access_token: token() }],
  ["verify", { ...grant, access_token: otherUser }],
  ["inspect", { id: FACTOR }],
  ["inspect", { id: USER, is_anonymous: true }],
  ["inspect", { id: USER, factors: [factor, { ...factor, factor_type: "phone" }] }],
  ["inspect", { id: USER, factors: null }],
  ["challenge", { id: "../user" }],
  ["enroll", { ...enrolled, totp: { ...enrolled.totp, secret: "abc" } }],
  ["enroll", { ...enrolled, totp: { ...enrolled.totp, uri: "https://evil.test" } }],
  ["logout", {}],
] as const)("%s does not take %j for an answer", async (name, body) => {
  await expect(OPERATIONS[name](port(200, body))).rejects.toEqual(new SessionFailure("unknown"));
});

test("a request that fails tells nothing of what it carried", async () => {
  const fetcher = (address: string, init: RequestInit) =>
    Promise.reject(new Error(`${address} ${JSON.stringify(init)} failed`));
  const service = createSessionPort({ url: URL, publishableKey: KEY, fetcher });
  const failure: unknown = await service.refresh(REFRESH).catch((cause: unknown) => cause);
  expect(failure).toEqual(new SessionFailure("unknown"));
  // The fetcher's error holds the whole request, refresh token included. Hidden properties are
  // searched at any depth, so keeping that error as a `cause` would fail here, as would copying
  // its message.
  expect(inspect(failure, { depth: null, showHidden: true })).not.toContain(REFRESH);
});

test("what the service could only refuse is not sent", async () => {
  const service = port(200, grant);
  const rejected = new SessionFailure("rejected");
  await expect(service.google("a.b")).rejects.toEqual(rejected);
  // 4 + 8189 = 8193 characters, one more than 8192. It has its three parts, so its length alone is
  // what refuses it.
  await expect(service.google(`a.b.${"c".repeat(8189)}`)).rejects.toEqual(rejected);
  await expect(service.challenge(session, "../user")).rejects.toEqual(rejected);
  // In a path, `factors/../user` resolves to `user`, so the DELETE would reach another address
  // than that of a factor.
  await expect(service.unenroll(session, "../user")).rejects.toEqual(rejected);
  await expect(service.verify(session, FACTOR, "../user", "123456")).rejects.toEqual(rejected);
  await expect(service.verify(session, FACTOR, FACTOR, "12345")).rejects.toEqual(rejected);
  // The caller hears the same reason as when the service turns a refresh token down, not
  // `rejected` as above.
  await expect(service.refresh("short")).rejects.toEqual(new SessionFailure("expired"));
  expect(service.asked).toEqual([]);
});

// The address may hold nothing beyond https and a project host: no path, port, query or user. By
// the rule of `isProjectHost`, `supabase.co` splits into the project `supabase` and the domain
// `co`, and the longer host leaves `supabase.co.evil.test`; neither rest is the domain. A key
// needs the public prefix and something after it.
test.each([
  [`${URL}/auth`, KEY],
  [`${URL}:8443`, KEY],
  [`${URL}/?a`, KEY],
  ["https://user@abc123.supabase.co", KEY],
  ["http://abc123.supabase.co", KEY],
  ["https://supabase.co", KEY],
  ["https://abc123.supabase.co.evil.test", KEY],
  [URL, "sb_publishable_"],
  [URL, "sb_secret_abc"],
])("%s with the key %s is no sign-in service", (url, publishableKey) => {
  const fetcher = () => Promise.reject(new Error("Nothing is asked"));
  expect(() => createSessionPort({ url, publishableKey, fetcher })).toThrow("Invalid Auth configuration");
});
