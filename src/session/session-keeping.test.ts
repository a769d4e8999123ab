import { inspect } from "node:util";
import { expect, test, vi } from "vitest";
import {
  BACKUP_CODE,
  CODE,
  createSignInWorld,
  PASSWORD,
  ROADS,
  signin,
  type Call,
  type Operation,
  type SignInWorld,
} from "../../test-support/sign-in/sign-in";
import { USER } from "../../test-support/sign-in/tokens";
import { until } from "../../test-support/until";
import { AccessError } from "../app-api/access-error";
import { SessionFailure } from "./session-failure";

const HOUR_S = 3600;
const DAY_S = 24 * HOUR_S;
const signedOut = new AccessError("signed_out");
const refreshes = ({ service }: SignInWorld) => service.calls.filter((call) => call === "refresh").length;
const isKept = async ({ store }: SignInWorld) =>
  (await store.get("pantrova.keep.v1.here", "screen-lock-only")) !== null;
const offline = ({ service }: SignInWorld) => {
  service.onWay = () => {
    throw new SessionFailure("unknown");
  };
};

test("a token is renewed in its last minute, once for all who ask", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  const first = await app.getToken();
  world.pass(HOUR_S - 61);
  expect(await app.getToken()).toBe(first);
  expect(refreshes(world)).toBe(0);
  world.pass(2);
  const shown = app.getSnapshot();
  const [renewed, same] = await Promise.all([app.getToken(), app.getToken()]);
  expect([same, refreshes(world), app.getSnapshot()]).toEqual([renewed, 1, shown]);
  expect(renewed).not.toBe(first);
});

test("without signal a token serves to its end, and the sign-in outlasts it", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  const first = await app.getToken();
  offline(world);
  world.pass(HOUR_S - 1);
  expect(await app.getToken()).toBe(first);
  world.pass(1);
  // The sign-in was opened by a password. Without the service, only the phone's lock can show who is there.
  await expect(app.getToken()).rejects.toEqual(signedOut);
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", unlock: true });
  world.service.onWay = () => {};
  await app.unlock();
  expect(app.getSnapshot().kind).toBe("ready");

  offline(world);
  world.pass(HOUR_S);
  await expect(app.getToken()).rejects.toEqual(signedOut);
  const cutOff = [app.getSnapshot().kind, app.access.getSnapshot().kind, app.openedUserId()];
  expect(cutOff).toEqual(["unavailable", "signed_out", USER]);
  world.service.onWay = () => {};
  await app.restore();
  expect(app.getSnapshot().kind).toBe("ready");
});

test("a phone whose clock is behind renews what the service refuses, once for each refusal", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  const first = await app.getToken();
  world.service.phoneAheadS = -2 * HOUR_S;
  await app.restore();
  expect([app.getSnapshot().kind, refreshes(world)]).toEqual(["ready", 1]);
  const second = await app.getToken();
  expect(second).not.toBe(first);
  // The token has ended for the service each time, and not by this phone's clock.
  world.pass(HOUR_S);
  expect(await app.getToken()).toBe(second);
  expect(app.distrust(second!)).toBe(true);
  const third = await app.getToken();
  expect([app.getSnapshot().kind, refreshes(world)]).toEqual(["ready", 2]);
  // For the older token there is a better one already. The newest, which replaced a refused one, is not replaced again.
  expect([app.distrust(second!), app.distrust(third!)]).toEqual([true, false]);
  expect(await app.getToken()).toBe(third);
});

test.each([
  ["another user's session", (world) => (world.service.userId = "00000000-0000-4000-8000-0000000000bb")],
  [
    "a refusal",
    (world) => {
      world.service.onWay = (call) => {
        if (call === "refresh") throw new SessionFailure("expired");
      };
    },
  ],
] as [string, (world: SignInWorld) => unknown][])("%s ends what was kept", async (_, change) => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  change(world);
  world.pass(HOUR_S - 30);
  await expect(app.getToken()).rejects.toEqual(signedOut);
  expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message: "Please sign in again." });
  expect([await isKept(world), await world.store.get("session")]).toEqual([false, null]);
  await signin(app, world);
  expect(app.getSnapshot().kind).toBe("ready");
});

test.each([
  [30 * DAY_S - 1, { kind: "ready" }, true],
  [30 * DAY_S, { kind: "signed_out", message: "Please sign in again." }, false],
] as const)("%i seconds after the first sign-in, the phone's lock leads to %j", async (ageS, shown, kept) => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  world.pass(20 * DAY_S);
  await app.getToken().catch(() => {}); // The 30 days count from the first sign-in, not from this renewal.
  app.lock();
  world.pass(ageS - 20 * DAY_S);
  await app.unlock();
  expect(app.getSnapshot()).toMatchObject(shown);
  expect(await isKept(world)).toBe(kept);
});

test("a code that was fetched for longer than the session lasted is asked for anew", async () => {
  const world = createSignInWorld();
  const app = await ROADS.challenge(world);
  world.pass(HOUR_S);
  await app.verify(CODE);
  const message = "Enter the six-digit authenticator code.";
  expect(app.getSnapshot()).toEqual({ kind: "challenge", busy: false, message });
  await app.verify(CODE);
  expect(app.getSnapshot().kind).toBe("ready");

  const unkept = createSignInWorld({ screenLock: false });
  const next = await ROADS.challenge(unkept);
  unkept.pass(HOUR_S);
  await next.verify(CODE);
  expect(next.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message: "Please sign in again." });
});

test("a phone whose clock is ahead is told so, and signs in once it is right", async () => {
  const world = createSignInWorld();
  const clockAhead = { kind: "signed_out", message: expect.stringMatching(/^This phone's clock is ahead/) };
  const app = await ROADS.signed_out(world);
  world.service.phoneAheadS = HOUR_S;
  await signin(app, world);
  expect(app.getSnapshot()).toMatchObject(clockAhead);
  world.service.phoneAheadS = 0;
  await signin(app, world);
  expect(app.getSnapshot().kind).toBe("challenge");

  world.service.phoneAheadS = HOUR_S;
  world.pass(HOUR_S);
  const next = await world.restart();
  expect(next.app.getSnapshot()).toMatchObject(clockAhead);
  expect(next.app.openedUserId()).toBeNull();
  world.service.phoneAheadS = 0;
  await next.app.restore();
  expect(next.app.getSnapshot().kind).toBe("challenge");
});

test("a session that the service refuses is renewed by a check, but after a lock by an unlock alone", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  world.service.onWay = (call) => {
    if (call === "inspect") throw new SessionFailure("expired");
  };
  await app.restore();
  expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message: "" });
  const shown = app.getSnapshot();
  app.lock();
  expect(app.getSnapshot()).toBe(shown);
  world.service.onWay = () => {};
  await app.restore();
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", unlock: true });
  await app.unlock();
  expect(app.getSnapshot().kind).toBe("ready");
});

const refuseAt =
  (refused: Call): Operation =>
  (app, world) => {
    world.pass(HOUR_S);
    world.service.onWay = (call) => {
      if (call === refused) throw new SessionFailure("expired");
    };
    return app.restore();
  };

test.each([
  ["without signal", (app) => app.restore(), USER],
  ["once its token has ended", (_, world) => world.pass(HOUR_S), USER],
  ["after a lock", (app) => app.lock(), null],
  [
    "after a lock that the user does not pass again",
    (app, world) => {
      app.lock();
      world.phone.answerPrompt = () => false;
      return app.unlock();
    },
    null,
  ],
  ["after a sign-out", (app) => app.signout(), null],
  ["when the service renews it no more", refuseAt("refresh"), null],
  ["when the service refuses what it was renewed to", refuseAt("inspect"), null],
] as [string, Operation, string | null][])(
  "whose sign-in the phone's lock opened is known %s",
  async (_, then, userId) => {
    const world = createSignInWorld();
    const first = await ROADS.ready(world);
    expect(first.openedUserId()).toBeNull(); // A password opened it.
    const app = world.start();
    await app.restore();
    expect(app.openedUserId()).toBeNull();
    offline(world);
    const whenTold = until(app, () => app.openedUserId() && app.getSnapshot().kind);
    await app.unlock();
    expect(await whenTold).toBe("checking");
    expect([app.getSnapshot().kind, app.openedUserId()]).toEqual(["unavailable", USER]);
    await then(app, world);
    expect(app.openedUserId()).toBe(userId);
  },
);

test("a phone without a screen lock says so, and keeps nothing", async () => {
  const world = createSignInWorld({ screenLock: false });
  const app = await ROADS.ready(world);
  expect(app.getSnapshot().message).toMatch(/^This phone has no screen lock/);
  app.lock();
  expect(app.getSnapshot().message).toMatch(/^Check your session to continue. To unlock with your/);
  expect(app.getSnapshot().unlock).toBeUndefined();
  await app.restore();
  expect(app.getSnapshot().kind).toBe("ready");
  world.pass(HOUR_S);
  const next = await world.restart();
  expect(next.kind).toBe("signed_out");
  await signin(next.app, world);
  expect(next.app.getSnapshot().kind).toBe("ready");
});

test("a sign-in that the phone cannot keep still counts", async () => {
  const world = createSignInWorld();
  const { store } = world;
  world.store = {
    ...store,
    async set(item, ...rest) {
      if (item.endsWith(".present")) throw new Error("Full");
      await store.set(item, ...rest);
    },
  };
  const app = await ROADS.ready(world);
  expect(app.getSnapshot()).toMatchObject({
    kind: "ready",
    message: "This phone could not keep your sign-in. You will sign in again after the app closes.",
  });
  expect(await isKept(world)).toBe(false);
});

test("a lock of the phone that cannot be asked opens nothing, and one that has gone ends what it kept", async () => {
  const world = createSignInWorld();
  await ROADS.ready(world);
  const app = world.start();
  world.phone.failNext("deviceLock.enrolledLevel");
  await app.restore();
  expect(app.getSnapshot().kind).toBe("unavailable");
  await app.restore();
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", unlock: true });
  world.phone.answerPrompt = () => false;
  await app.unlock();
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", unlock: true, busy: false });

  world.phone.deviceLock.enrolledLevel = async () => "none";
  expect((await world.restart()).met.kind).toBe("ready");
  expect(await isKept(world)).toBe(false);
});

test("the phone's lock can be asked for as soon as the app shows that it is needed", async () => {
  const world = createSignInWorld();
  await ROADS.ready(world);
  const app = world.start();
  const ended = new Promise<void>((resolve) => {
    app.subscribe(() => {
      const { unlock, busy, kind } = app.getSnapshot();
      if (unlock && !busy) queueMicrotask(() => void app.unlock());
      if (kind === "ready") resolve();
    });
  });
  await app.restore();
  await ended;
});

test("a damaged record is left alone, and nobody signs in over it", async () => {
  const world = createSignInWorld();
  await world.store.set("session", "{");
  const app = await ROADS.signed_out(world);
  expect(app.getSnapshot()).toEqual({
    kind: "unavailable",
    busy: false,
    message: "Unable to check the saved session. Your field reports remain on this phone.",
  });
  await signin(app, world);
  expect([world.service.calls, await world.store.get("session")]).toEqual([[], "{"]);
});

const LOST_PHONE =
  "This phone no longer keeps your sign-in. If you lost this phone, ask your Owner to reset your access.";
test.each([
  ["a live session, without asking for the phone's lock", { lapseS: 0, passes: false }, 0, ""],
  ["an expired one behind the phone's lock", { lapseS: HOUR_S, passes: true }, 0, ""],
  ["on this phone alone, what its lock does not open", { lapseS: HOUR_S, passes: false }, 1, LOST_PHONE],
])("a locked phone signs out of %s", async (_, { lapseS, passes }, openSessions, message) => {
  const world = createSignInWorld();
  await ROADS.ready(world);
  const app = await ROADS.signed_out(world);
  world.pass(lapseS);
  world.phone.answerPrompt = () => passes;
  await app.signout();
  expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message });
  expect([world.service.openSessions(), await isKept(world)]).toEqual([openSessions, false]);
});

test("what stays on the phone is not reported as signed out", async () => {
  const world = createSignInWorld();
  const app = await ROADS.locked(world);
  world.pass(HOUR_S);
  world.phone.answerPrompt = () => false;
  world.phone.failNext("secureStore.delete");
  await app.signout();
  expect(app.getSnapshot()).toMatchObject({
    kind: "unavailable",
    message: "Sign-out could not be confirmed. Company access is hidden. Press Check session to go on.",
  });
  await app.restore();
  expect(app.getSnapshot().kind).toBe("locked");
  await app.signout();
  expect([app.getSnapshot().kind, await isKept(world)]).toEqual(["signed_out", false]);
});

test("without signal, a phone can still forget a sign-in that has expired", async () => {
  const world = createSignInWorld();
  const app = await ROADS.locked(world);
  world.service.onWay = () => {
    throw new SessionFailure("unknown");
  };
  world.pass(HOUR_S);
  await app.unlock();
  expect(app.getSnapshot().kind).toBe("unavailable");
  await app.signout();
  expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message: LOST_PHONE });
  expect((await world.restart()).kind).toBe("signed_out");
});

test.each([
  ["keeps sign-ins", true, LOST_PHONE],
  ["keeps none", false, ""],
])("a phone that %s signs out of a session that the service has ended", async (_, keeps, message) => {
  const world = createSignInWorld({ keeps });
  const app = await ROADS.ready(world);
  world.service.endSessions();
  await app.signout();
  expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message });
  expect((await world.restart()).kind).toBe("signed_out");
});

test("a sign-out that the service does not confirm stays open", async () => {
  const world = createSignInWorld({ keeps: false });
  const app = await ROADS.ready(world);
  world.service.loseNext("logout", "there");
  await app.signout();
  expect(app.getSnapshot()).toEqual({
    kind: "recovery_required",
    busy: false,
    message: "Sign-out could not be confirmed. Company access is hidden. Press Check session to go on.",
  });
  expect((await world.restart()).kind).toBe("recovery_required");
});

test("no secret reaches a snapshot, an error, the console or the controller's own face", async () => {
  const world = createSignInWorld();
  const seen: unknown[] = [];
  const consoles = (["log", "warn", "error", "info", "debug"] as const).map((method) =>
    vi.spyOn(console, method).mockImplementation((...texts) => void seen.push(texts)),
  );
  const app = await ROADS.signed_out(world);
  const operations: Operation[] = [
    signin,
    (a) => a.verify("000000"),
    (a) => a.restore(),
    (a) => a.useBackupCode(BACKUP_CODE),
    (a) => a.enrol(),
    (a) => a.confirmEnrolment(CODE),
    (a) => a.finishBackupCodes(),
    (_, { pass }) => pass(HOUR_S - 30),
    async (a) => typeof (await a.getToken()),
    (a) => a.lock(),
    (a) => a.unlock(),
    (_, { service }) => service.loseNext("logout", "back"),
    (a) => a.signout(),
    (a) => a.getToken(),
  ];
  app.subscribe(() => seen.push(app.getSnapshot()));
  app.access.subscribe(() => seen.push(app.access.getSnapshot()));
  for (const operation of operations)
    seen.push(await Promise.resolve(operation(app, world)).catch((failure: unknown) => failure));
  for (const spied of consoles) spied.mockRestore();

  expect(app.getSnapshot().kind).toBe("recovery_required");
  const secrets = new RegExp(["refresh-token", "header\\.", PASSWORD, CODE].join("|"));
  expect(inspect([seen, app], { depth: null, showHidden: true })).not.toMatch(secrets);
  expect(await world.store.get("session")).not.toContain("refresh");
});
