import { expect, test } from "vitest";
import { CODE, COMPANY, membership, signin } from "../../../../test-support/sign-in/sign-in";
import { USER } from "../../../../test-support/sign-in/tokens";
import { until } from "../../../../test-support/until";
import { createConnectedWorkspace } from "../../../../test-support/workspaces/connected-workspace";
import { planTrip } from "../../../../test-support/workspaces/office-changes";
import { GRANT_LIFETIME_MS } from "../../../field-protocol/download";
import type { CompanyMembershipRow } from "../../../session/access";
import { createFieldEntry } from "./field-entry";
import type { FieldScreen } from "./field-route";

const HOUR_MS = 3_600_000;

/** The connected home, with somebody signed in by password who has arrived at their workspace. */
async function arrive(role: "driver" | "office" = "driver") {
  const workspace = await createConnectedWorkspace();
  const { phone, service } = workspace;
  service.memberships = [membership(role)];
  const { runtime } = workspace.startField();
  const { account, field, session } = runtime;
  await runtime.initialize();
  await account.restore();
  const entry = createFieldEntry(runtime, { home: true, isPreview: false }, phone.clock);
  const screens: FieldScreen[] = [];
  entry.subscribe(() => {
    const { screen } = entry.getSnapshot();
    if (screen !== screens.at(-1)) screens.push(screen);
  });

  const home = {
    workspace,
    runtime,
    entry,
    /** Each screen that was shown, in order. */
    screens,
    shows: (screen: FieldScreen) => until(entry, () => entry.getSnapshot().screen === screen),
    /** Waits until nothing goes on by itself any more. */
    async rest() {
      for (let quiet = 0; quiet < 5; quiet += 1) {
        await new Promise((resolve) => setTimeout(resolve));
        if (account.getSnapshot().busy || field.getSnapshot().busy) quiet = 0;
      }
    },
    async pass(ms: number) {
      for (let passed = 0; passed < ms; passed += HOUR_MS / 2) {
        phone.clock.advance(HOUR_MS / 2);
        await home.rest();
      }
    },
    /** The user comes back from another app, and passes the phone's lock. */
    async comeBack() {
      phone.moveTo("background");
      expect(entry.getSnapshot().screen).toBe("account");
      screens.length = 0;
      phone.moveTo("foreground");
      await account.unlock();
      await home.rest();
    },
  };
  await signin(account, workspace);
  await home.shows(role);
  await until(session, session.getSnapshot);
  await home.rest();
  return home;
}

test("a driver who comes back is at work at once, and their trips are read beside that", async () => {
  const { workspace, runtime, screens, comeBack, rest } = await arrive();
  const { service } = workspace;
  const { field, session } = runtime;
  expect(workspace.downloads()).toBe(1);
  service.calls.length = 0;
  workspace.phone.clock.advance(60_000);
  await comeBack();
  expect([screens, workspace.downloads()]).toEqual([["driver"], 2]);
  // The return asks no more than this: on a poor line each question takes a second.
  expect(service.calls).toEqual(["inspect", "companies"]);
  expect(session.getSnapshot()?.role).toBe("driver");

  workspace.hasSignal = false;
  await comeBack();
  expect([screens, session.getSnapshot(), field.getSnapshot().downloads.length]).toEqual([
    ["driver"],
    null,
    2,
  ]);
  // The signal returns while the driver works: saved reports need the lease to be sent.
  workspace.hasSignal = true;
  workspace.phone.clock.advance(5000);
  await rest();
  expect([screens, session.getSnapshot()?.role]).toEqual([["driver"], "driver"]);
});

test("a trip that was planned seconds after the last reading is there when the driver comes back", async () => {
  const { workspace, runtime, comeBack } = await arrive();
  await workspace.company.plan(COMPANY, planTrip("trip-c", USER));
  workspace.phone.clock.advance(3000);
  await comeBack();
  expect(runtime.field.getSnapshot().downloads.map(({ tripId }) => tripId)).toContain("trip-c");
});

test.each(["driver", "office"] as const)(
  "a new %s whom the company's server doesn't know yet reads whom to ask, until it lets them in",
  async (role) => {
    const { workspace, runtime, rest, shows } = await arrive(role);
    const { account, field, review, session } = runtime;
    const ask = () => (role === "driver" ? field.download() : review.refresh());
    workspace.refusal = "Ask your Owner.";
    for (let times = 0; times < 2; times += 1) {
      // After an unlock the workspace opens by itself, and may have been refused already.
      if (session.getSnapshot()) await ask();
      await rest();
      expect([account.getSnapshot().kind, field.getSnapshot().message]).toEqual([
        "locked",
        "Ask your Owner.",
      ]);
      if (times === 1) workspace.refusal = "";
      await account.unlock();
      await rest();
    }
    await shows(role);
    expect(field.getSnapshot().message).not.toBe("Ask your Owner.");
  },
);

test("a sign-in that ends in a dead spot goes on by itself, with the work that is open", async () => {
  for (const role of ["driver", "office"] as const) {
    const { workspace, runtime, entry, comeBack, rest, shows } = await arrive(role);
    await comeBack();
    const asked = () => workspace.service.calls.filter((call) => call === "refresh").length;
    workspace.hasSignal = false;
    workspace.phone.clock.advance(HOUR_MS);
    await rest();
    expect(runtime.session.getSnapshot()).toBeNull();
    const before = asked();
    for (const seconds of [5, 15, 60, 60]) {
      workspace.phone.clock.advance(seconds * 1000);
      await rest();
    }
    expect([runtime.account.getSnapshot().kind, asked() - before]).toEqual(["unavailable", 4]);
    expect(entry.getSnapshot().screen).toBe(role === "driver" ? "driver" : "account");
    workspace.hasSignal = true;
    // The phone has found a network.
    workspace.phone.connect(true);
    await rest();
    await shows(role);
    expect(runtime.session.getSnapshot()?.role).toBe(role);
  }
});

test("every few minutes the trips are read again, and the time offline goes on, whatever is being entered", async () => {
  const { workspace, runtime, screens, pass } = await arrive();
  const { field } = runtime;
  const { grant, downloads } = field.getSnapshot();
  field.begin(downloads[0]!, "delivery", grant!);
  field.edit(field.getSnapshot().draft!, { receiver: "Mang Tony" });
  screens.length = 0;
  await pass(GRANT_LIFETIME_MS + HOUR_MS);
  // The trips were read in each half hour that has passed.
  expect(workspace.downloads()).toBeGreaterThan(18);
  const { grant: held, draft } = field.getSnapshot();
  expect([screens, held === grant, draft?.receiver]).toEqual([[], true, "Mang Tony"]);

  workspace.hasSignal = false;
  await pass(GRANT_LIFETIME_MS - HOUR_MS);
  expect(field.getSnapshot()).toMatchObject({ grant, isBehind: true });
  await pass(HOUR_MS);
  expect(field.getSnapshot().grant).toBeNull();
});

test("when the time offline has run out, the driver is told, and goes on by themselves with the signal", async () => {
  const { workspace, runtime, entry, pass, comeBack, rest, shows } = await arrive();
  workspace.hasSignal = false;
  await comeBack();
  await pass(GRANT_LIFETIME_MS);
  await runtime.account.unlock();
  await rest();
  const waiting = { screen: "account", needsSignal: true, hasSavedWork: false };
  expect(entry.getSnapshot()).toMatchObject(waiting);
  // A driver who comes back to the app only now waits for signal, too.
  await comeBack();
  expect(entry.getSnapshot()).toMatchObject(waiting);

  // The line is still bad: the sign-in gets through, and the trips don't.
  workspace.hasSignal = true;
  workspace.onWay = (operation) => {
    if (operation === "download") throw new Error("No signal");
  };
  workspace.phone.clock.advance(60_000);
  await rest();
  expect([runtime.session.getSnapshot()?.role, entry.getSnapshot()]).toMatchObject(["driver", waiting]);
  workspace.onWay = () => {};
  workspace.phone.clock.advance(60_000);
  await shows("driver");
  expect(entry.getSnapshot().needsSignal).toBe(false);
});

test.each(["lock", "leave"] as const)(
  "a driver who chose to %s in a dead spot doesn't stay without an answer once there is signal",
  async (choice) => {
    const { workspace, runtime, entry, comeBack, rest } = await arrive();
    const { account, field, session } = runtime;
    await comeBack();
    workspace.hasSignal = false;
    await comeBack();
    if (choice === "leave") entry.leave();
    else {
      await runtime.signoutOffline(account.openedUserId()!);
      await account.unlock();
    }
    await rest();
    expect([entry.getSnapshot().screen, account.getSnapshot().kind]).toEqual(["account", "unavailable"]);
    workspace.hasSignal = true;
    workspace.phone.clock.advance(60_000);
    await rest();
    expect(session.getSnapshot()?.role).toBe("driver");
    expect([entry.getSnapshot().screen, field.getSnapshot().downloads.length]).toEqual(
      choice === "lock" ? ["driver", 2] : ["account", 0],
    );
  },
);

test.each([0, 9])(
  "a driver whom the company let go while the phone lay locked for %s hours reads so, and has no trips",
  async (hours) => {
    const { workspace, runtime, entry, comeBack } = await arrive();
    const { phone, service } = workspace;
    phone.moveTo("background");
    phone.clock.advance(hours * HOUR_MS);
    service.memberships = [];
    // Drivers have no authenticator.
    service.factors = [];
    await comeBack();
    const { screen, needsSignal } = entry.getSnapshot();
    const { account, field } = runtime;
    expect([account.access.getSnapshot().kind, screen, needsSignal]).toEqual(["no_access", "account", false]);
    expect(field.getSnapshot().downloads).toEqual([]);
  },
);

test("whoever left by the account button stays there until they open their work", async () => {
  const { workspace, runtime, entry, pass, shows, comeBack, rest } = await arrive();
  const { session } = runtime;
  await comeBack();
  entry.leave();
  const left = session.getSnapshot();
  await pass(HOUR_MS);
  expect(session.getSnapshot()).not.toBe(left);
  expect([entry.getSnapshot().screen, workspace.downloads()]).toEqual(["account", 1]);
  entry.back()!();
  await shows("driver");

  workspace.hasSignal = false;
  await comeBack();
  entry.leave();
  await rest();
  expect(entry.getSnapshot()).toMatchObject({ screen: "account", hasSavedWork: true });
  await entry.open();
  expect(entry.getSnapshot()).toMatchObject({ screen: "driver", hasSavedWork: false });
});

test("passing the phone's lock on the account is no return to the app", async () => {
  const { workspace, runtime, entry, screens, pass, rest, shows } = await arrive();
  const { account } = runtime;
  workspace.hasSignal = false;
  await pass(HOUR_MS);
  expect([account.getSnapshot().kind, entry.getSnapshot().screen]).toEqual(["locked", "driver"]);
  screens.length = 0;
  entry.leave();
  await account.unlock();
  await rest();
  expect([screens, entry.getSnapshot().hasSavedWork]).toEqual([["account"], true]);
  workspace.hasSignal = true;
  await account.restore();
  await rest();
  expect([screens, runtime.session.getSnapshot()?.role]).toEqual([["account"], "driver"]);

  // A user who then chooses a company wants to work there.
  workspace.service.memberships.push(membership("driver", 1));
  await account.restore();
  await rest();
  expect([screens, account.access.getSnapshot().kind]).toEqual([["account"], "choose_company"]);
  await account.access.select(String(membership("driver", 1).company_id));
  await shows("driver");
  expect(workspace.downloads()).toBe(2);
});

test("saved work is opened for its own driver, behind the phone's lock, and never after a refusal", async () => {
  const { workspace, runtime, entry, screens, comeBack, rest, shows } = await arrive();
  const { account, field } = runtime;
  const { phone, service } = workspace;
  phone.answerPrompt = () => false;
  await comeBack();
  expect([screens, account.getSnapshot().kind]).toEqual([[], "locked"]);

  phone.answerPrompt = () => true;
  service.endSessions();
  // The phone opens the driver's work before the service answers.
  const { onWay } = service;
  service.onWay = async () => {
    await until(field, () => field.getSnapshot().grant);
  };
  await comeBack();
  service.onWay = onWay;
  expect([screens, field.getSnapshot().grant]).toEqual([["driver", "sign_in"], null]);

  const ana = service.userId;
  service.userId = ana.replace(/aa$/, "bb");
  service.memberships = [membership("office")];
  await signin(account, workspace);
  await shows("office");
  await comeBack();
  expect(screens).toEqual(["office"]);
  await account.signout();

  service.userId = ana;
  service.memberships = [membership("driver")];
  await signin(account, workspace);
  await shows("driver");
  await rest();
  service.memberships = [membership("driver", 1)];
  await comeBack();
  expect(field.getSnapshot().grant?.companyId).toBe(service.memberships[0]?.company_id);
  entry.leave();
  expect(await field.reopen(ana, String(membership("driver").company_id))).toBe(false);
});

test.for<[what: string, target: string | null, prove: "verify" | "cancelStepUp"]>([
  ["with the code, on the page that asked for it", "money", "verify"],
  ["without it, on its first page", null, "cancelStepUp"],
])("the office's workspace opens again %s", async ([, target, prove]) => {
  const { runtime, entry, shows, screens } = await arrive("office");
  const before = runtime.session.getSnapshot();
  screens.length = 0;
  entry.stepUp("money");
  expect([entry.getSnapshot().screen, runtime.account.getSnapshot().kind]).toEqual(["account", "challenge"]);
  await runtime.account[prove](CODE);
  await shows("office");
  expect(runtime.session.getSnapshot()).not.toBe(before);
  expect([screens, entry.getSnapshot().target]).toEqual([["account", "office"], target]);
});

test("a sign-out on the way to the authenticator leaves nothing to the next person", async () => {
  const { workspace, runtime, entry, shows } = await arrive("office");
  entry.stepUp("money");
  await runtime.account.signout();
  await shows("sign_in");
  await signin(runtime.account, workspace);
  await shows("office");
  expect(entry.getSnapshot().target).toBeNull();
});

test.for<[companies: CompanyMembershipRow[], hasChoice: boolean, chosen: string]>([
  [[membership("office")], false, "ready"],
  [[membership("office"), membership("driver", 1)], true, "choose_company"],
])("of %j the only company is chosen by itself", async ([companies, hasChoice, chosen]) => {
  const { workspace, runtime, entry, comeBack } = await arrive("office");
  workspace.service.memberships = companies;
  await comeBack();
  expect(entry.getSnapshot().hasChoice).toBe(hasChoice);
  expect(runtime.account.access.getSnapshot().kind).toBe(chosen);
});

test("open field work renews an ended lease, and locks a sign-in that can't be renewed", async () => {
  const { workspace, runtime, entry, shows, rest } = await arrive("office");
  const { account, session } = runtime;
  entry.leave();
  // A phone's timers stand still while it sleeps.
  const { clock } = workspace.phone;
  const { setTimer } = clock;
  clock.setTimer = () => null;
  await session.refresh();
  clock.advance(HOUR_MS);
  clock.setTimer = setTimer;
  expect(session.getSnapshot()).toBeNull();
  await entry.open();
  await shows("office");

  workspace.hasSignal = false;
  clock.advance(HOUR_MS);
  await rest();
  expect(account.getSnapshot().kind).toBe("locked");
});
