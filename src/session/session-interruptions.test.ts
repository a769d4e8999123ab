import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import {
  authenticator,
  BACKUP_CODE,
  CODE,
  createSignInWorld,
  ROADS,
  settle,
  signin,
  type Call,
  type Operation,
  type SignInWorld,
  type Standing,
} from "../../test-support/sign-in/sign-in";
import type { SecureStore } from "../platform/ports";
import type { SessionController } from "./session-controller";
import { SessionFailure } from "./session-failure";
import type { SessionKind } from "./session-snapshot";

const HOUR_S = 3600;

async function steps(count: number) {
  for (let step = 0; step < count; step += 1) await Promise.resolve();
}
const settled = () => new Promise((resolve) => setImmediate(resolve));

/** Half a minute before the token ends, so that the next use renews it. */
const renew: Operation = (app, world) => {
  world.pass(HOUR_S - 30);
  return app.getToken().catch(() => null);
};

/** The token has ended for the service, and not for this phone. */
const checkLate: Operation = (app, { service }) => {
  service.phoneAheadS = -2 * HOUR_S;
  return app.restore();
};

/** From now on the phone dies after so many writes: what the app does then never ends. */
function diesAfter(world: SignInWorld, writes: number): Promise<void> {
  const death = deferred();
  const { store } = world;
  async function write(work: Promise<void>) {
    await work;
    writes -= 1;
    if (writes > 0) return;
    world.store = store;
    death.resolve();
    await new Promise(() => {});
  }
  world.store = {
    get: store.get,
    set: (...item) => write(store.set(...item)),
    delete: (...item) => write(store.delete(...item)),
  } satisfies SecureStore;
  return death.promise;
}

/** The state in which the next app run begins and, after ">", the one that an unlock leads to. */
async function found(world: SignInWorld): Promise<string> {
  const { met, kind } = await world.restart();
  return met.kind === kind ? kind : `${met.kind}>${kind}`;
}

const RECOVERY = "recovery_required";
const mistype: Operation = async (app) => {
  await app.verify("000000");
  await app.askForNewCode();
};
test.each([
  // Until the phone has stored the service's answer, nobody knows whether the user is signed in. After the
  // next write the session lasts until its token ends, after the one that follows it is kept.
  [
    "signed_out",
    "sign in",
    signin,
    ["signed_out", "signed_out", RECOVERY, "challenge", "challenge", "locked>challenge", "locked>challenge"],
  ],
  [
    "signed_out",
    "a refused sign-in",
    (app) => app.signin("email", "a@b.ph", "x"),
    ["signed_out", "signed_out", RECOVERY, "signed_out"],
  ],
  [
    "challenge",
    "verify",
    (app) => app.verify(CODE),
    [...Array<string>(4).fill("locked>challenge"), "locked>ready", "locked>ready"],
  ],
  ["challenge", "a refused code", mistype, Array<string>(3).fill("locked>challenge")],
  [
    "enrol",
    "confirm",
    (app) => app.confirmEnrolment(CODE),
    // The last write comes after the backup codes were shown.
    [
      "locked>setup_required",
      "locked>challenge",
      "locked>challenge",
      "locked>backup_codes",
      "locked>backup_codes",
      "locked>ready",
    ],
  ],
  ["ready", "renew", renew, ["locked>ready", "locked>ready", "locked>ready"]],
  ["ready", "check with a clock that is behind", checkLate, Array<string>(5).fill("locked>ready")],
  ["ready", "sign out", (app) => app.signout(), ["ready", "ready", RECOVERY, "signed_out"]],
  ["lost_sign_in", "settle", settle, ["signed_out"]],
  ["lost_sign_out", "settle", settle, ["signed_out"]],
] as [Standing, string, Operation, string[]][])(
  "from %s, a phone that dies after any write of '%s' knows afterwards where it stands",
  async (state, _, operation, expected) => {
    const outcomes: string[] = [];
    for (let writes = 1; ; writes += 1) {
      const world = createSignInWorld();
      const app = await ROADS[state](world);
      const death = diesAfter(world, writes).then(() => "dead");
      const end = await Promise.race([death, Promise.resolve(operation(app, world)).then(() => "alive")]);
      if (end === "alive") break;
      outcomes.push(await found(world));
      if (outcomes.at(-1) === "signed_out") expect(world.service.openSessions()).toBe(0);
    }
    expect(outcomes).toEqual(expected);
  },
);

const SIGN_IN_LOST = "Sign-in result could not be confirmed. Press Check session to go on.";
const CODE_LOST = "Code rejected or result uncertain. Check session before using a new code.";
const NOT_CHECKED = "Unable to check the saved session. Your field reports remain on this phone.";
const unlockLate: Operation = (app, world) => {
  world.pass(2 * HOUR_S);
  return app.unlock();
};

// The last two columns: the state that a check leads to when its question is lost, and when its answer is.
test.each([
  ["signed_out", signin, "signin", SIGN_IN_LOST, RECOVERY, RECOVERY, RECOVERY],
  ["signed_out", signin, "inspect", SIGN_IN_LOST, RECOVERY, "challenge", "challenge"],
  ["challenge", (app) => app.verify(CODE), "challenge", CODE_LOST, RECOVERY, "challenge", "challenge"],
  ["challenge", (app) => app.verify(CODE), "verify", CODE_LOST, RECOVERY, "challenge", "challenge"],
  ["challenge", (app) => app.verify(CODE), "inspect", CODE_LOST, RECOVERY, "ready", "ready"],
  [
    "setup_required",
    (app) => app.enrol(),
    "enroll",
    "Authenticator setup could not start. Check session and try again.",
    "unavailable",
    "setup_required",
    "setup_required",
  ],
  [
    "enrol",
    (app) => app.confirmEnrolment(CODE),
    "verify",
    "Authenticator setup could not be confirmed. Use Check session before trying again.",
    "unavailable",
    "setup_required",
    "challenge",
  ],
  [
    "enrol",
    (app) => app.confirmEnrolment(CODE),
    "issue",
    "Backup codes could not be created. Try again, or use Check session to continue without them.",
    "backup_codes",
    "ready",
    "ready",
  ],
  [
    "challenge",
    (app) => app.useBackupCode(BACKUP_CODE),
    "use",
    "The backup code result could not be confirmed. Use Check session before trying again.",
    "unavailable",
    "challenge",
    "setup_required",
  ],
  [
    "ready",
    (app) => app.signout(),
    "logout",
    "This phone no longer keeps your sign-in, but the server did not confirm sign-out. Company access is hidden. Press Check session to go on.",
    RECOVERY,
    RECOVERY,
    RECOVERY,
  ],
  [
    "lost_sign_out",
    settle,
    "logout",
    "The server still did not confirm sign-out. Use Check session again when this phone has a signal.",
    RECOVERY,
    RECOVERY,
    RECOVERY,
  ],
  ["locked", unlockLate, "refresh", NOT_CHECKED, "unavailable", "ready", "signed_out"],
] as [Standing, Operation, Call, string, SessionKind, SessionKind, SessionKind][])(
  "in %s, a lost message is told and never sent again: %s %s",
  async (state, operation, call, message, kind, ...checked) => {
    for (const [place, way] of (["there", "back"] as const).entries()) {
      const world = createSignInWorld();
      const app = await ROADS[state](world);
      world.service.loseNext(call, way);
      world.service.calls = [];
      await operation(app, world);
      expect(app.getSnapshot()).toMatchObject({ kind, message, busy: false });
      expect(await app.getToken()).toBeNull();
      await app.restore();
      expect(app.getSnapshot().kind).toBe(checked[place]);
      const isRead = call === "inspect" || call === "refresh";
      if (!isRead) expect(world.service.calls.filter((sent) => sent === call)).toHaveLength(1);

      if (checked[place] !== RECOVERY) continue;
      await app.settle();
      expect(app.getSnapshot().kind).toBe("signed_out");
      if (call === "logout") expect(world.service.openSessions()).toBe(0);
      expect(await found(world)).toBe("signed_out");
      await signin(app, world);
      expect(app.getSnapshot()).toMatchObject({ busy: false, message: "" });
    }
  },
);

const SIGN_IN_AGAIN = { kind: "signed_out", busy: false, message: "Please sign in again." };
test.each([
  ["signed_out", signin, "inspect", "challenge"],
  ["challenge", (app) => app.verify(CODE), "challenge", "challenge"],
  ["challenge", (app) => app.verify(CODE), "verify", "challenge"],
  ["challenge", (app) => app.verify(CODE), "inspect", "ready"],
] as [SessionKind, Operation, Call, SessionKind][])(
  "in %s, a step that stays open until its session ends is over with it: %s %s",
  async (state, operation, call, renewed) => {
    async function interrupted(screenLock: boolean) {
      const world = createSignInWorld({ screenLock });
      const app = await ROADS[state](world);
      world.service.loseNext(call, "there");
      await operation(app, world);
      expect(app.getSnapshot().kind).toBe(RECOVERY);
      world.pass(HOUR_S);
      return { world, app };
    }
    const kept = await interrupted(true);
    await kept.app.restore();
    expect(kept.app.getSnapshot().kind).toBe(renewed);
    expect(await found((await interrupted(true)).world)).toBe(`locked>${renewed}`);

    // Without a screen lock, nothing is kept that could renew the session.
    const unkept = await interrupted(false);
    await unkept.app.restore();
    expect(unkept.app.getSnapshot()).toEqual(SIGN_IN_AGAIN);
    await signin(unkept.app, unkept.world);
    expect(unkept.app.getSnapshot().kind).toBe("challenge");
    expect(await found((await interrupted(false)).world)).toBe("signed_out");
  },
);

test.each([
  ["checks the session", (app) => app.restore()],
  ["starts the app again", () => {}],
  [
    "comes back when the session has ended",
    async (app, world) => {
      world.service.endSessions();
      await app.restore();
    },
  ],
] as [string, Operation][])(
  "whoever loses the answer to a new authenticator's first code, and %s, still gets backup codes, once",
  async (_, meanwhile) => {
    const world = createSignInWorld();
    const { service } = world;
    const first = await ROADS.enrol(world);
    service.loseNext("verify", "back");
    await first.confirmEnrolment(CODE);
    await meanwhile(first, world);

    // Somebody else signs in on this phone, with an authenticator of their own.
    const { factors } = service;
    service.factors = [authenticator(1)];
    const { app } = await world.restart();
    if (app.getSnapshot().kind === "signed_out") await signin(app, world);
    await app.verify(CODE);
    expect(app.getSnapshot().kind).toBe("ready");
    await app.signout();

    service.factors = factors;
    await signin(app, world);
    await app.verify(CODE);
    expect(app.getSnapshot()).toMatchObject({ kind: "backup_codes", backupCodes: [BACKUP_CODE] });
    expect(await found(world)).toBe("locked>ready");
    await app.finishBackupCodes();
    await app.restore();
    expect(app.getSnapshot().kind).toBe("ready");
    expect(service.calls.filter((call) => call === "issue")).toHaveLength(1);
  },
);

test.each([
  ["starts the app again", (_, world) => world.restart()],
  [
    "goes on without them, and unlocks the app later",
    async (app) => {
      await app.restore();
      expect(app.getSnapshot().kind).toBe("ready");
      app.lock();
      await app.unlock();
      return { app };
    },
  ],
] as [string, (app: SessionController, world: SignInWorld) => Promise<{ app: SessionController }>][])(
  "whoever %s after backup codes could not be made is offered them again, until the service has answered",
  async (_, later) => {
    const world = createSignInWorld();
    const { service } = world;
    const first = await ROADS.enrol(world);
    service.loseNext("issue", "there");
    await first.confirmEnrolment(CODE);
    service.loseNext("issue", "back");
    await first.issueBackupCodes();
    const { app } = await later(first, world);
    expect(app.getSnapshot()).toMatchObject({ kind: "backup_codes", backupCodes: [BACKUP_CODE] });
    expect(await found(world)).toBe("locked>ready");

    const without = createSignInWorld();
    const second = await ROADS.enrol(without);
    without.service.loseNext("issue", "there");
    await second.confirmEnrolment(CODE);
    without.service.backupCodes.issue = async () => null;
    await second.issueBackupCodes();
    expect(second.getSnapshot().kind).toBe("ready");
    expect(await without.store.get("session")).not.toContain("factorWithoutCodes");
  },
);

test("backup codes that were owed when the phone died are seen, also by whoever locks the app meanwhile", async () => {
  for (let moment = 0, isOver = false; !isOver; moment += 1) {
    const world = createSignInWorld();
    const first = await ROADS.enrol(world);
    const death = diesAfter(world, 4);
    void first.confirmEnrolment(CODE);
    await death;

    const app = world.start();
    await app.restore();
    const end = app.unlock().then(() => (isOver = true));
    await steps(moment);
    const wasOver: boolean = isOver;
    app.lock();
    await end;
    await app.unlock();
    expect(app.getSnapshot()).toMatchObject({ kind: "backup_codes", backupCodes: [BACKUP_CODE] });
    isOver = wasOver;
  }
});

test("a session that the service ends while a step of it is open is over too", async () => {
  const world = createSignInWorld();
  const app = await ROADS.recovery_required(world);
  world.service.endSessions();
  await app.restore();
  expect(app.getSnapshot()).toEqual(SIGN_IN_AGAIN);
  expect(await world.store.get("session")).toBeNull();
});

test("an unconfirmed sign-in is told when it is dropped, and an unconfirmed sign-out is over with its session", async () => {
  const world = createSignInWorld();
  const app = await ROADS.lost_sign_in(world);
  // Dropping the sign-in needs no answer from the service.
  world.phone.connect(false);
  await app.settle();
  expect(app.getSnapshot()).toEqual({
    kind: "signed_out",
    busy: false,
    message: "Your last sign-in was not confirmed. Please sign in again.",
  });

  for (const end of [(w) => w.service.endSessions(), (w) => w.pass(HOUR_S)] as ((w: SignInWorld) => void)[]) {
    const other = createSignInWorld();
    await ROADS.lost_sign_out(other);
    end(other);
    const { app: next, kind } = await other.restart();
    expect(kind).toBe(RECOVERY);
    await next.settle();
    expect(next.getSnapshot().kind).toBe("signed_out");
    expect(await found(other)).toBe("signed_out");
  }
});

test("a sign-out of a locked phone with an open step leads to the step's end first", async () => {
  for (const screenLock of [true, false]) {
    const world = createSignInWorld({ screenLock });
    const app = await ROADS.recovery_required(world);
    app.lock();
    await app.signout();
    expect(app.getSnapshot().kind).toBe("challenge");
    await app.signout();
    expect([app.getSnapshot().kind, world.service.openSessions()]).toEqual(["signed_out", 0]);
  }
});

test("settling does no more than a check where that settles the step, and nothing in any other state", async () => {
  const world = createSignInWorld();
  const app = await ROADS.recovery_required(world);
  await app.settle();
  expect(app.getSnapshot()).toMatchObject({ kind: "challenge", message: "" });
  const before = app.getSnapshot();
  await app.settle();
  expect(app.getSnapshot()).toBe(before);
});

test.each([
  ["signed_out", signin],
  ["signed_out", (app) => app.signinWithGoogle("google")],
  ["ready", (app) => app.signout()],
  ["challenge", (app) => app.signout()],
  ["locked", (app) => app.signout()],
  ["lost_sign_out", settle],
] as [Standing, Operation][])(
  "in %s, a phone without a connection sends nothing and leaves all as it is: %s",
  async (state, operation) => {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    const shown = () => [app.getSnapshot().kind, app.access.getSnapshot(), app.openedUserId()];
    const before = shown();
    const stored = await world.store.get("session");
    world.phone.connect(false);
    world.service.calls = [];
    await operation(app, world);
    expect(app.getSnapshot()).toMatchObject({
      busy: false,
      message: "No signal, so nothing was sent. Try again when this phone is connected.",
    });
    expect([shown(), await world.store.get("session")]).toEqual([before, stored]);
    expect(world.service.calls).toEqual([]);

    world.phone.connect(true);
    await operation(app, world);
    expect(app.getSnapshot().kind).not.toBe(before[0]);
  },
);

// The phone may report a failed write although all of it was written.
test.each([
  ["signed_out", signin, "signed_out", "signed_out"],
  ["challenge", (app) => app.verify(CODE), "challenge", "locked>challenge"],
  ["ready", (app) => app.signout(), "unavailable", "ready"],
  // Only this phone can know that codes are owed: it has to write that down first.
  ["enrol", (app) => app.confirmEnrolment(CODE), "enrol", "locked>setup_required"],
] as [SessionKind, Operation, SessionKind, string][])(
  "in %s, a step that the phone can't write down is not sent, and can be taken again: %s",
  async (state, operation, kind, next) => {
    for (const moment of ["before", "after"] as const) {
      const world = createSignInWorld();
      const app = await ROADS[state](world);
      world.service.calls = [];
      world.phone.failNext("secureStore.set", moment);
      await operation(app, world);
      expect(app.getSnapshot()).toMatchObject({
        kind,
        busy: false,
        message: "This phone could not save the request, so nothing was sent. Try again.",
      });
      expect(world.service.calls).toEqual([]);
      expect(await found(world)).toBe(next);

      await operation(app, world);
      expect(app.getSnapshot().kind).not.toBe(kind);
    }
  },
);

test.each([
  ["signed_out", (app) => app.signin("email", "a@b.ph", "x")],
  ["ready", (app) => app.signout()],
] as [SessionKind, Operation][])(
  "from %s, a step that has ended is not found again where the phone can't remove it: %s",
  async (state, operation) => {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    const { store } = world;
    world.store = {
      ...store,
      async delete(item, ...rest) {
        if (item === "session") throw new Error("Busy");
        await store.delete(item, ...rest);
      },
    };
    await operation(app, world);
    expect(app.getSnapshot().kind).toBe("signed_out");
    expect(await found(world)).toBe("signed_out");
  },
);

/** Runs the operation, and interrupts it with the other one after each of its steps. */
async function atEveryMoment(
  state: Standing,
  operation: Operation,
  other: Operation,
  check: (world: SignInWorld, app: SessionController) => Promise<void>,
) {
  for (let moment = 0, isOver = false; !isOver; moment += 1) {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    writesUnevenly(world);
    const end = Promise.resolve(operation(app, world)).then(() => (isOver = true));
    await steps(moment);
    const wasOver: boolean = isOver;
    await other(app, world);
    await end;
    await settled();
    if (!wasOver) await check(world, app);
    isOver = wasOver;
  }
}

test.each([
  ["signed_out", signin],
  ["signed_out", (app) => app.signin("email", "a@b.ph", "x")],
  ["ready", (app) => app.restore()],
  ["ready", renew],
  ["ready", checkLate],
  ["ready", (app) => app.signout()],
  ["locked", (app) => app.unlock()],
  ["locked", unlockLate],
  ["setup_required", (app) => app.enrol()],
  ["lost_sign_in", settle],
  ["lost_sign_out", settle],
  ["challenge", mistype],
] as [Standing, Operation][])(
  "from %s, a lock at any moment of an operation holds: %s",
  async (state, operation) => {
    let isLocked = false;
    const lock: Operation = (app) => {
      app.lock();
      isLocked = app.getSnapshot().kind === "locked";
    };
    await atEveryMoment(state, operation, lock, async (world, app) => {
      if (!isLocked) return; // The operation had just ended, in a state that a lock leaves alone.
      expect(app.getSnapshot()).toMatchObject({ kind: "locked", busy: false, unlock: true });
      expect(app.access.getSnapshot().kind).toBe("signed_out");
      expect(await app.getToken()).toBeNull();
      await app.restore();
      // A sign-in that was kept is still kept, and opens by the phone's lock alone.
      expect(app.getSnapshot().kind).toBe(world.service.openSessions() > 0 ? "locked" : "signed_out");
      world.pass(2 * HOUR_S);
      await app.unlock();
      expect(app.getSnapshot().kind).not.toBe(world.service.openSessions() > 0 ? "signed_out" : "ready");
    });
  },
);

test("what a user fetches a code for goes on while the app is locked, and hides what it leads to", async () => {
  const lock: Operation = (app) => app.lock();
  await atEveryMoment(
    "challenge",
    (app) => app.verify(CODE),
    lock,
    async (_, app) => {
      expect(app.getSnapshot()).toMatchObject({ kind: "locked", busy: false, unlock: true });
      expect(app.access.getSnapshot().kind).toBe("signed_out");
      expect(await app.getToken()).toBeNull();
      await app.unlock();
      expect(app.getSnapshot().kind).toBe("ready");
    },
  );
  // New backup codes can't be shown a second time.
  await atEveryMoment(
    "enrol",
    (app) => app.confirmEnrolment(CODE),
    lock,
    async (_, app) => {
      expect(app.getSnapshot()).toMatchObject({ kind: "backup_codes", backupCodes: [BACKUP_CODE] });
      await app.finishBackupCodes();
      expect(app.getSnapshot().kind).toBe("ready");
    },
  );
});

test("a lock during an authenticator check that fails hides the session all the same", async () => {
  const world = createSignInWorld();
  const app = await ROADS.challenge(world);
  const checked = app.verify("000000");
  app.lock();
  await checked;
  expect(app.getSnapshot()).toMatchObject({ kind: "locked", busy: false, unlock: true });
});

/** A phone may take long over one write, and do the next at once. */
function writesUnevenly(world: SignInWorld) {
  const { store } = world;
  let writes = 0;
  world.store = {
    ...store,
    async set(...item) {
      writes += 1;
      if (writes % 2 === 1) await steps(40);
      await store.set(...item);
    },
  };
}

test("no refresh brings back what a sign-out has ended, at whatever moment they meet", async () => {
  const signout: Operation = (app) => app.signout();
  await atEveryMoment("ready", renew, signout, async (world, app) => {
    expect(app.getSnapshot()).toEqual({ kind: "signed_out", busy: false, message: "" });
    expect(world.service.openSessions()).toBe(0);
    expect(await world.store.get("session")).toBeNull();
    expect(await found(world)).toBe("signed_out");
  });
});

test("what a refresh stores late does not outlast a sign-out", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  const { store } = world;
  const slow = deferred();
  world.store = {
    ...store,
    async set(item, ...text) {
      if (item === "session") {
        world.store = store;
        await slow.promise;
      }
      await store.set(item, ...text);
    },
  };
  await Promise.race([renew(app, world), settled()]);
  const signedOut = app.signout();
  await settled();
  slow.resolve();
  await signedOut;
  await settled();
  expect(await store.get("session")).toBeNull();
});

const stepUp: Operation = (app) => {
  app.stepUp();
  return app.verify(CODE);
};
const restore: Operation = (app) => app.restore();
const relock: Operation = (app) => {
  app.lock();
  return app.unlock();
};

test("a refresh during other work is not lost, and the sign-in goes on", async () => {
  for (const operation of [stepUp, restore, relock])
    await atEveryMoment("ready", renew, operation, async (world, app) => {
      // The token in storage is the one in use, whichever write ended last.
      expect(await world.store.get("session")).toContain(await app.getToken());
      world.pass(2 * HOUR_S);
      expect(await app.getToken()).toEqual(expect.any(String));
      expect(await found(world)).toBe("locked>ready");
    });
});

test("a check after the token's end takes the refresh that is under way, whenever that is answered", async () => {
  for (let moment = 0; moment < 60; moment += 1) {
    const world = createSignInWorld();
    const app = await ROADS.ready(world);
    const answer = deferred();
    world.service.onWay = (call) => (call === "refresh" ? answer.promise : undefined);
    const { store } = world;
    world.store = {
      ...store,
      async delete(...item) {
        await steps(20);
        await store.delete(...item);
      },
    };
    const renewed = renew(app, world);
    world.pass(30);
    const checked = app.restore();
    await steps(moment);
    answer.resolve();
    await Promise.all([renewed, checked]);
    expect(app.getSnapshot().kind).toBe("ready");
    expect(await world.store.get("session")).toContain(await app.getToken());
  }
});

const renewRefused: Operation = (app, world) => {
  world.service.onWay = (call) => {
    if (call === "refresh") throw new SessionFailure("expired");
  };
  return renew(app, world);
};

test("a refused refresh ends the sign-in, also when it was locked or taken further meanwhile", async () => {
  for (const operation of [(app) => app.lock(), (app) => app.stepUp()] satisfies Operation[])
    await atEveryMoment("ready", renewRefused, operation, async (world, app) => {
      expect(app.getSnapshot()).toMatchObject({ kind: "signed_out", message: "Please sign in again." });
      await app.restore();
      expect(app.getSnapshot().kind).toBe("signed_out");
      expect(await found(world)).toBe("signed_out");
    });
});

test("a refused refresh leaves other work its end, and the user a way on", async () => {
  for (const operation of [stepUp, restore, relock])
    await atEveryMoment("ready", renewRefused, operation, async (world, app) => {
      if (app.getSnapshot().kind === "signed_out") await signin(app, world);
      expect(app.getSnapshot()).toMatchObject({ kind: "ready", busy: false });
      expect(await app.getToken()).toEqual(expect.any(String));
    });
});

test("a refusal that comes late ends no newer sign-in", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  const answer = deferred();
  world.service.onWay = (call) => (call === "refresh" ? answer.promise : undefined);
  const renewed = renew(app, world);
  await app.signout();
  await signin(app, world);
  answer.reject(new SessionFailure("expired"));
  await renewed;
  await settled();
  expect(app.getSnapshot().kind).toBe("ready");
  expect(await found(world)).toBe("locked>ready");
});
