import { expect, test } from "vitest";
import { uuid } from "../../../test-support/records/field";
import { base64Url } from "../../basics/bytes";
import type { FieldSql } from "../ports";
import { createSupabaseAuthority } from "./authority";

const COMPANY = "ABCDEF00-0000-4000-8000-000000000001";
const USER = uuid(2);
const provider = { url: "https://project.supabase.co", publishableKey: "sb_publishable_key" };
const claims = {
  sub: USER,
  exp: 1000,
  aal: "aal2",
  aud: "authenticated",
  role: "authenticated",
  session_id: uuid(3),
};
const tokenOf = (changes: object = {}) => `a.${base64Url(JSON.stringify({ ...claims, ...changes }))}.c`;
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status });

/** The sign-in service and the database, as one request finds them. */
function createWorld() {
  const world = {
    seconds: 0,
    user: () => json({ id: USER }),
    members: [{ role: "office", aal: "aal2" }],
    drivers: [{ id: uuid(4), label: "Ramon Cruz", phone: null as string | null }],
    operator: [{ ok: 1 }],
    asked: [] as [string, RequestInit][],
  };
  const answers: Record<string, () => unknown[]> = {
    field_actor: () => world.members,
    field_drivers: () => world.drivers,
    field_operator: () => world.operator,
  };
  const tx = {
    queryAll: async (statement: string) => answers[/field_private\.(\w+)/.exec(statement)![1]!]!(),
  } as unknown as FieldSql;
  const authority = createSupabaseAuthority({
    provider,
    async fetch(...request) {
      world.asked.push(request);
      return world.user();
    },
    now: () => world.seconds * 1000,
    transaction: (body) => body(tx),
  });
  return { world, tx, authority };
}

test("a member is resolved to a lease on the company, with its drivers", async () => {
  const { world, authority } = createWorld();
  const token = tokenOf();
  await authority.resolve(token, COMPANY);
  const { session, drivers, sessionId } = await authority.resolve(token, COMPANY);
  const companyId = COMPANY.toLowerCase();
  const lease = { companyId, userId: USER, token, expiresAt: 1_000_000, role: "office", aal: "aal2" };
  expect(session).toEqual({ ...lease, active: true, online: true, leaseId: "hosted-2" });
  expect(drivers).toEqual([{ id: uuid(4), label: "Ramon Cruz", companyId, role: "driver", active: true }]);
  expect(sessionId).toBe(claims.session_id);
  const [address, { headers }] = world.asked[0]!;
  expect(address).toBe(`${provider.url}/auth/v1/user`);
  expect(headers).toEqual({ apikey: provider.publishableKey, authorization: `Bearer ${token}` });
});

test.each<[string, string, (world: ReturnType<typeof createWorld>["world"]) => unknown, string?]>([
  ["forbidden", "a token that is none", () => {}, "a token"],
  ["forbidden", "a rejected sign-in", (world) => (world.user = () => json({}, 401))],
  ["forbidden", "an ended one", (world) => (world.user = () => json({ code: "session_not_found" }, 403))],
  ["unavailable", "another refusal", (world) => (world.user = () => json({}, 403))],
  ["unavailable", "a fault of the service", (world) => (world.user = () => json({}, 500))],
  ["unavailable", "an answer that is no JSON", (world) => (world.user = () => new Response("<html>"))],
  ["forbidden", "a user without an id", (world) => (world.user = () => json({}))],
  ["forbidden", "another user", (world) => (world.user = () => json({ id: uuid(9) }))],
  ["forbidden", "an expired token", (world) => (world.seconds = 1000)],
  ["forbidden", "a token for others", () => {}, tokenOf({ aud: "others" })],
  ["forbidden", "a token of another role", () => {}, tokenOf({ role: "service_role" })],
  ["forbidden", "a token without a sign-in", () => {}, tokenOf({ session_id: undefined })],
  ["forbidden", "nobody's membership", (world) => (world.members = [])],
  ["forbidden", "two memberships", (world) => world.members.push(...world.members)],
  ["forbidden", "an unknown role", (world) => (world.members = [{ role: "guest", aal: "aal2" }])],
  ["forbidden", "an owner without it", (world) => (world.members = [{ role: "owner", aal: "aal1" }])],
  ["unavailable", "too many drivers", (world) => (world.drivers = Array(51).fill(world.drivers[0]))],
])("%s for %s", async (reason, _, change, token = tokenOf()) => {
  const { world, authority } = createWorld();
  change(world);
  await expect(authority.resolve(token, COMPANY)).rejects.toThrow(reason);
});

test("whoever isn't entered at this server learns who can help", async () => {
  const { world, authority } = createWorld();
  world.members = [];
  await expect(authority.resolve(tokenOf(), COMPANY)).rejects.toMatchObject({
    sentence: expect.stringContaining("Ask your Owner"),
  });
});

test("an office member acts at the lower of both levels", async () => {
  const { world, authority } = createWorld();
  expect((await authority.resolve(tokenOf({ aal: "aal1" }), COMPANY)).session.aal).toBe("aal1");
  world.members = [{ role: "office", aal: "aal1" }];
  expect((await authority.resolve(tokenOf(), COMPANY)).session.aal).toBe("aal1");
  await expect(authority.resolve(tokenOf(), "north")).rejects.toThrow("forbidden");
});

test.each<[string, (world: ReturnType<typeof createWorld>["world"]) => unknown, string?]>([
  ["the token expires", (world) => (world.seconds = 1000)],
  ["the member leaves", (world) => (world.members = [])],
  ["the member's role changes", (world) => (world.members = [{ role: "driver", aal: "aal2" }])],
  ["the authenticator is reset", (world) => (world.members = [{ role: "office", aal: "aal1" }])],
  ["a driver leaves", (world) => (world.drivers = []), "unavailable"],
  [
    "a driver is renamed",
    (world) => (world.drivers = [{ id: uuid(4), label: "Ramon", phone: null }]),
    "unavailable",
  ],
  ["the member leaves with a driver", (world) => (world.members = world.drivers = [])],
])("a request ends when %s", async (_, change, reason = "forbidden") => {
  const { world, tx, authority } = createWorld();
  const { recheck } = await authority.resolve(tokenOf(), COMPANY);
  await recheck(tx);
  change(world);
  await expect(recheck(tx)).rejects.toThrow(reason);
});

test("an operator needs the authenticator, and the database's word in every transaction", async () => {
  const { world, tx, authority } = createWorld();
  await expect(authority.operator(tokenOf({ aal: "aal1" }))).rejects.toThrow("forbidden");
  const { check } = await authority.operator(tokenOf());
  await check(tx);
  world.operator = [{ ok: 0 }];
  await expect(check(tx)).rejects.toThrow("forbidden");
});

test.each([
  { url: "http://project.supabase.co" },
  { url: "https://project.supabase.co/auth" },
  { url: "https://project.supabase.co.example" },
  { url: "project" },
  { publishableKey: "sb_secret_key" },
])("no server starts with %o", (change) => {
  const options = { fetch, now: Date.now, transaction: null as never };
  const wrong = { ...provider, ...change };
  expect(() => createSupabaseAuthority({ ...options, provider: wrong })).toThrow(
    "Invalid provider configuration",
  );
});
