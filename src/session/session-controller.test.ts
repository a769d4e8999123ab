import { expect, test } from "vitest";
import {
  authenticator,
  BACKUP_CODE,
  CODE,
  COMPANY,
  createSignInWorld,
  membership,
  ROADS,
  signin,
  type Operation,
} from "../../test-support/sign-in/sign-in";
import { FinancialError } from "../money-book/financial-error";
import type { SessionKind } from "./session-snapshot";

const OPERATIONS: Record<string, Operation> = {
  lock: (app) => app.lock(),
  restore: (app) => app.restore(),
  unlock: (app) => app.unlock(),
  signin,
  google: (app) => app.signinWithGoogle("google"),
  verify: (app) => app.verify(CODE),
  newCode: (app) => app.askForNewCode(),
  enrol: (app) => app.enrol(),
  confirm: (app) => app.confirmEnrolment(CODE),
  issue: (app) => app.issueBackupCodes(),
  finish: (app) => app.finishBackupCodes(),
  useCode: (app) => app.useBackupCode(BACKUP_CODE),
  stepUp: (app) => app.stepUp(),
  cancel: (app) => app.cancelStepUp(),
  signout: (app) => app.signout(),
};

test.each([
  ["checking", "lock>locked restore>signed_out"],
  ["signed_out", "restore>signed_out signin>challenge google>challenge"],
  ["ready", "lock>locked restore>ready stepUp>challenge signout>signed_out"],
  ["locked", "lock>locked restore>locked unlock>ready signout>signed_out"],
  ["challenge", "restore>challenge verify>ready useCode>setup_required signout>signed_out"],
  ["setup_required", "lock>locked restore>setup_required enrol>enrol signout>signed_out"],
  ["enrol", "restore>setup_required confirm>backup_codes signout>signed_out"],
  ["backup_codes", "restore>ready finish>ready signout>signed_out"],
  ["recovery_required", "lock>locked restore>challenge"],
  ["unavailable", "lock>locked restore>challenge signout>signed_out"],
] as const)("%s takes what belongs to it, and ignores the rest: %s", async (state, expected) => {
  const taken: string[] = [];
  for (const [name, operation] of Object.entries(OPERATIONS)) {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    const before = app.getSnapshot();
    expect(before.kind).toBe(state);
    await operation(app, world);
    const { kind, busy } = app.getSnapshot();
    expect(busy).toBe(false);
    if (app.getSnapshot() !== before) taken.push(`${name}>${kind}`);
  }
  expect(taken.join(" ")).toBe(expected);
});

test.each([
  ["a driver", { roles: ["driver"], factors: [] }, { kind: "ready" }],
  ["a driver with an authenticator", { roles: ["driver"] }, { kind: "ready", stepUp: true }],
  ["an office member", { roles: ["office"], factors: [] }, { kind: "ready", stepUp: true }],
  ["an owner", { roles: ["owner"] }, { kind: "challenge" }],
  ["an owner who also drives", { roles: ["driver", "owner"] }, { kind: "challenge" }],
  ["a member of nothing", { roles: [] }, { kind: "challenge" }],
  ["a member of nothing without one", { roles: [], factors: [] }, { kind: "ready", stepUp: true }],
  ["an owner with two", { roles: ["owner"], factors: [1, 2] }, { kind: "setup_required" }],
  ["an owner without one", { roles: ["owner"], factors: [] }, { kind: "setup_required" }],
] as const)("a password takes %s to the right place", async (_, { roles, ...user }, expected) => {
  const world = createSignInWorld();
  world.service.memberships = roles.map((role, place) => membership(role, place));
  if ("factors" in user) world.service.factors = user.factors.map((number) => authenticator(number));
  const app = await ROADS.challenge(world);
  expect(app.getSnapshot()).toEqual({ busy: false, message: "", ...expected });
});

test("a company list that asks for the authenticator leads to it, in whatever class it refuses", async () => {
  const world = createSignInWorld();
  world.service.companies = async () => {
    throw new FinancialError("mfa_required");
  };
  const app = await ROADS.challenge(world);
  expect(app.getSnapshot()).toEqual({ kind: "challenge", busy: false, message: "" });
});

test("without the authenticator an owner's companies stay hidden, and show with it", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  world.service.memberships = [membership("driver"), membership("owner", 1)];
  const shown = () => {
    const access = app.access.getSnapshot();
    return access.kind === "choose_company" ? access.companies.map(({ role }) => role) : access.kind;
  };
  await app.access.refresh();
  expect(shown()).toEqual(["driver"]);
  app.stepUp();
  expect(shown()).toBe("signed_out");
  await app.verify(CODE);
  expect(shown()).toEqual(["driver", "owner"]);
});

test.each([
  ["taken back", (app) => app.cancelStepUp()],
  ["done", (app) => app.verify(CODE)],
  [
    "done at the second code",
    async (app) => {
      await app.verify("000000");
      await app.restore();
      app.stepUp();
      await app.verify(CODE);
    },
  ],
  [
    "done at the second code, asked for at once",
    async (app) => {
      await app.verify("000000");
      await app.askForNewCode();
      expect(app.getSnapshot()).toMatchObject({ kind: "challenge", cancelable: true });
      await app.verify(CODE);
    },
  ],
] as [string, Operation][])("a step-up that is %s returns to the same company", async (_, end) => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  await app.access.select(COMPANY);
  app.stepUp();
  expect(app.getSnapshot()).toMatchObject({ kind: "challenge", cancelable: true });
  await end(app, world);
  expect(app.getSnapshot().kind).toBe("ready");
  expect(app.access.getSnapshot()).toMatchObject({ kind: "ready", company: { companyId: COMPANY } });
});

test("a step-up that is taken back by somebody who owns a company since cannot be left again", async () => {
  const world = createSignInWorld();
  const app = await ROADS.ready(world);
  app.stepUp();
  world.service.memberships = [membership("owner")];
  await app.cancelStepUp();
  expect(app.getSnapshot()).toEqual({ kind: "challenge", busy: false, message: "" });
});

test("a new authenticator takes the place of those that were never finished, and of no other", async () => {
  const world = createSignInWorld();
  world.service.factors = [authenticator(1), authenticator(2, "unverified")];
  const app = await ROADS.challenge(world);
  await app.enrol();
  expect(app.getSnapshot()).toMatchObject({ kind: "enrol", enrolment: { secret: "ABCDEFGHIJKLMNOP" } });
  expect(world.service.factors).toEqual([authenticator(1), authenticator(9, "unverified")]);
});

test.each([
  [
    "signed_out",
    (app) => app.signin("phone", "0917", "x"),
    "Enter a valid email or +country-code phone number and password.",
    "contact",
  ],
  ["challenge", (app) => app.verify("12345"), "Enter the six-digit authenticator code.", "code"],
  [
    "enrol",
    (app) => app.confirmEnrolment("12345a"),
    "Enter the six-digit code from your authenticator.",
    "code",
  ],
  ["challenge", (app) => app.useBackupCode(" "), "Enter one of your backup codes.", "backup code"],
  ["challenge", (app) => app.useBackupCode("x".repeat(33)), "Enter one of your backup codes.", "backup code"],
] as [SessionKind, Operation, string, string][])(
  "in %s, malformed input is answered without asking",
  async (state, enter, message, refused) => {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    const { length } = world.service.calls;
    const before = app.getSnapshot();
    await enter(app, world);
    expect(app.getSnapshot()).toEqual({ ...before, message, refused });
    expect(world.service.calls).toHaveLength(length);
  },
);

test("a refused code leads to the next one, without signal and whatever the phone writes down", async () => {
  const world = createSignInWorld();
  const app = await ROADS.challenge(world);
  await app.verify("000000");
  expect(app.getSnapshot()).toMatchObject({ kind: "recovery_required", codeRefused: true });
  world.service.calls = [];
  world.phone.failNext("secureStore.set", "before");
  await app.askForNewCode();
  const message = "That code was not accepted. Check the authenticator and try the new code.";
  expect(app.getSnapshot()).toEqual({ kind: "challenge", busy: false, message, refused: "code" });
  expect(world.service.calls).toEqual([]);
  await app.verify("000001");
  await app.askForNewCode();
  expect(app.getSnapshot().message).toMatch(/^That code was not accepted either\. Codes go by the clock/);
  await app.verify(CODE);
  expect(app.getSnapshot().kind).toBe("ready");
});

test.each([
  [
    "signed_out",
    (app) => app.signin("email", "a@b.ph", "wrong"),
    "signed_out",
    "Sign-in was not accepted. Check your details.",
  ],
  [
    "signed_out",
    (app) => app.signinWithGoogle("wrong"),
    "signed_out",
    "Google sign-in was not accepted. Try again, or sign in with your email and password.",
  ],
  [
    "signed_out",
    (app) => app.signinWithGoogle("stranger"),
    "signed_out",
    "This Google account has no Pantrova account. Ask your company Owner for a setup code, set up your account with that email, then you can use Google.",
  ],
  [
    "challenge",
    (app) => app.verify("000000"),
    "recovery_required",
    "Sign-in or code was not accepted. Check your details.",
  ],
  [
    "enrol",
    (app) => app.confirmEnrolment("000000"),
    "enrol",
    "That code was not accepted. Check the authenticator and try the new code.",
  ],
  [
    "challenge",
    (app) => app.useBackupCode("wrong"),
    "challenge",
    "That backup code was not accepted. Check it and try again.",
  ],
  [
    "challenge",
    (app) => app.useBackupCode(` ${BACKUP_CODE} `),
    "setup_required",
    "Backup code accepted. Your old authenticator was removed. Set up a new one now.",
  ],
] as [SessionKind, Operation, SessionKind, string][])(
  "in %s, the service's answer is told",
  async (state, enter, kind, message) => {
    const world = createSignInWorld();
    const app = await ROADS[state](world);
    const { enrolment } = app.getSnapshot();
    await enter(app, world);
    expect(app.getSnapshot()).toMatchObject({ kind, message, ...(enrolment && { enrolment }) });
    if (kind === "signed_out") expect(await world.store.get("session")).toBeNull();
  },
);
