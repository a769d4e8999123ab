/*
 * Follows a company lease through its life: derived from the sign-in, the chosen company, the
 * availability and a token, then ended by a change, by time or by disposal. `workspace` wires a
 * real bridge to observables and a clock that the tests move by hand. A change ends the lease at
 * once, while the next one waits for a token, so a test lets pending promises run before it looks
 * again.
 */
import { expect, test } from "vitest";
import { createClock } from "../../test-support/clock";
import { deferred } from "../../test-support/deferred";
import { token, USER } from "../../test-support/sign-in/tokens";
import { createObservable } from "../basics/observable";
import type { CompanyRole } from "../team/team-records";
import type { AccessSnapshot } from "./access";
import { createCompanySessionBridge } from "./company-session";
import type { SessionSnapshot } from "./session-snapshot";
import { createWorkspaceAvailability } from "./workspace-availability";

const COMPANY = "00000000-0000-4000-8000-0000000000c0";
const DAY_MS = 86_400_000;

interface Made {
  role?: CompanyRole;
  aal?: string;
  /**
   * Counted from the moment the token is asked for. With 0 the token ends at that very moment, and
   * the bridge needs `now < expiresAt`.
   */
  lastsMs?: number;
}

/** A workspace in the foreground, whose user has chosen a company. */
function workspace({ role = "driver", aal = "aal1", lastsMs = 3_600_000 }: Made = {}) {
  const clock = createClock();
  const session = createObservable<SessionSnapshot>({ kind: "ready", busy: false, message: "" });
  const company = { companyId: COMPANY, companyName: "Dela Cruz", role };
  const access = createObservable<AccessSnapshot>({ kind: "ready", company });
  const availability = createWorkspaceAvailability({ foreground: true, online: true });
  const at = {
    clock,
    session,
    access,
    availability,
    getToken: async (): Promise<string | null> => token({ aal, exp: (clock.now() + lastsMs) / 1000 }),
  };
  // `getToken` is looked up on `at` at each call, so a test can swap it after the bridge was made.
  // The swap must be made on `at` itself: the returned object also holds a copy, which the bridge
  // does not read.
  const source = { subscribe: session.subscribe, getSnapshot: session.get, getToken: () => at.getToken() };
  const companies = { subscribe: access.subscribe, getSnapshot: access.get };
  const bridge = createCompanySessionBridge(
    {
      ...source,
      access: { ...companies, refresh: async () => {}, select: async () => {}, choose() {}, reset() {} },
    },
    availability,
    clock,
  );
  return { ...at, bridge, at };
}
/**
 * Promise callbacks run before `setImmediate` does, so a refresh that a change or the timer began
 * without waiting has finished by then.
 */
const answers = () => new Promise((resolve) => setImmediate(resolve));

test("a lease says who may act, and every change ends it", async () => {
  const { bridge, clock, session, access, availability } = workspace();
  expect(bridge.getSnapshot()).toBeNull();
  expect(await bridge.refresh()).toBe(true);
  const first = bridge.getSnapshot();
  // The first number in the lease id counts the bridges made so far, so it hangs on the tests
  // before this one. The second is the generation, which the first refresh raises from 0 to 1.
  expect(first).toEqual({
    companyId: COMPANY,
    userId: USER,
    token: expect.any(String) as string,
    expiresAt: clock.now() + 3_600_000,
    aal: "aal1",
    role: "driver",
    active: true,
    online: true,
    leaseId: expect.stringMatching(/^company-\d+-1$/) as string,
  });
  expect(Object.isFrozen(first)).toBe(true);

  availability.set({ foreground: true, online: true });
  expect(bridge.getSnapshot()).toBe(first);

  const seen = [first];
  for (const change of [
    () => session.set({ ...session.get() }),
    () => access.set({ ...access.get() }),
    () => availability.set({ foreground: true, online: false }),
  ]) {
    change();
    expect(bridge.getSnapshot()).toBeNull();
    await answers();
    seen.push(bridge.getSnapshot());
  }
  expect(new Set(seen.map((lease) => lease?.leaseId)).size).toBe(4);
  expect(seen.at(-1)?.online).toBe(false);
});

test.each([
  ["an owner without the authenticator", { role: "owner" }, () => {}, false],
  ["an owner with it", { role: "owner", aal: "aal2" }, () => {}, true],
  ["an office member without it", { role: "office" }, () => {}, true],
  ["an expired token", { lastsMs: 0 }, () => {}, false],
  ["nobody signed in", {}, ({ at }) => (at.getToken = async () => null), false],
  ["a token that cannot be had", {}, ({ at }) => (at.getToken = () => Promise.reject(new Error())), false],
  ["a busy session", {}, ({ session }) => session.set({ ...session.get(), busy: true }), false],
  ["a locked one", {}, ({ session }) => session.set({ ...session.get(), kind: "locked" }), false],
  ["no company chosen", {}, ({ access }) => access.set({ kind: "no_access" }), false],
  ["an app in the background", {}, (w) => w.availability.set({ foreground: false, online: true }), false],
] as [string, Made, (at: ReturnType<typeof workspace>) => unknown, boolean][])(
  "%s: a lease or none",
  async (_, made, change, gives) => {
    const at = workspace(made);
    // A change that goes through an observable has begun a refresh of its own; the call below
    // begins a newer generation, and its answer is the one judged.
    change(at);
    expect(await at.bridge.refresh()).toBe(gives);
    expect(at.bridge.getSnapshot() !== null).toBe(gives);
  },
);

test("a token that comes late makes no lease of a state that has passed", async () => {
  const { at, bridge, session } = workspace();
  const late = deferred<string>();
  at.getToken = () => late.promise;
  const refreshed = bridge.refresh();
  // The refresh above holds generation 1 and waits. Locking begins generation 2, so the token
  // finds 1 !== 2 and is dropped before its expiry is looked at.
  session.set({ kind: "locked", busy: false, message: "" });
  late.resolve(token());
  expect(await refreshed).toBe(false);
  expect(bridge.getSnapshot()).toBeNull();
});

test("a lease of 30 days ends in time, and the next one begins when its token can be renewed", async () => {
  // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 that one `setTimeout` can wait.
  const { at, bridge, clock } = workspace({ lastsMs: 30 * DAY_MS });
  await bridge.refresh();
  const heard: (string | undefined)[] = [];
  bridge.subscribe(() => heard.push(bridge.getSnapshot()?.leaseId.slice(-1)));
  clock.advance(30 * DAY_MS - 1);
  expect([bridge.getSnapshot()?.leaseId.slice(-1), heard]).toEqual(["1", []]);
  clock.advance(1);
  expect([bridge.getSnapshot(), heard]).toEqual([null, [undefined]]);
  await answers();
  expect(heard).toEqual([undefined, "2"]);

  at.getToken = () => Promise.reject(new Error());
  // The second token was made when the first ended, so it too lasts exactly 30 days from there.
  // Its end is heard once, as no lease follows.
  clock.advance(30 * DAY_MS);
  await answers();
  expect([bridge.getSnapshot(), heard]).toEqual([null, [undefined, "2", undefined]]);
});

test("a listener that asks again while it is told gets the newest lease, and no other counts", async () => {
  const { bridge } = workspace();
  let asked: Promise<boolean> | undefined;
  bridge.subscribe(() => {
    // Telling of lease 1 starts generation 2, which clears it, so the outer call finds another
    // state and yields false. Without `??=` each new lease would ask for yet another.
    if (bridge.getSnapshot()) asked ??= bridge.refresh();
  });
  expect(await bridge.refresh()).toBe(false);
  expect(await asked).toBe(true);
  expect(bridge.getSnapshot()?.leaseId).toMatch(/-2$/);
});

test("a disposed bridge tells that the lease has gone, and nothing after", async () => {
  const { bridge, session } = workspace();
  await bridge.refresh();
  let heard = 0;
  bridge.subscribe(() => (heard += 1));
  bridge.dispose();
  bridge.dispose();
  session.set({ ...session.get() });
  // The one call heard is the null from the first `dispose`. The second returns early, and
  // `refresh` stops before it clears.
  expect([await bridge.refresh(), bridge.getSnapshot(), heard]).toEqual([false, null, 1]);
});
