import { expect, test } from "vitest";
import { deferred } from "../../../../test-support/deferred";
import { forSeeds, type Random } from "../../../../test-support/random";
import { digest } from "../../../../test-support/records/field";
import { membership, signin } from "../../../../test-support/sign-in/sign-in";
import { USER } from "../../../../test-support/sign-in/tokens";
import { until } from "../../../../test-support/until";
import { createConnectedWorkspace, USER_2 } from "../../../../test-support/workspaces/connected-workspace";
import {
  finishReport,
  nextDriverStep,
  unsentReports,
} from "../../../../test-support/workspaces/driver-steps";
import { someChange } from "../../../../test-support/workspaces/office-changes";
import { takeSampleInto } from "../../../../test-support/workspaces/preview-workspace";
import type { FieldWire } from "../../../field-protocol/claim";
import { draftClaim, type FieldDraft } from "../../../field/draft";
import { createFieldEntry } from "./field-entry";

const STEPS = 25;
const HOUR_S = 3600;
const HOUR_MS = HOUR_S * 1000;
const MINUTE_MS = 60_000;
const COMPANY = String(membership("driver").company_id);

/** Two drivers share a phone with the connected build. Whenever the app waits for something, anything can go wrong. */
async function startDays(random: Random) {
  const workspace = await createConnectedWorkspace();
  const { phone, service } = workspace;
  /** The reports of which a driver was told that they are saved. */
  const saved: FieldDraft[] = [];
  let userId = USER;
  let plans = 0;
  let isCalm = true;
  let killed = deferred<"killed">();
  /** What was shown to the wrong driver. An error that is thrown at once would pass for one of the misfortunes. */
  let wronglyShown: unknown;
  let app = startApp();

  function startApp() {
    let isOver = false;
    const never = new Promise<never>(() => {});
    const misfortunes: (() => unknown)[] = [
      () => Promise.reject(new Error("Lost")),
      () => Promise.reject(new Error("Lost")),
      () => {
        isOver = true;
        killed.resolve("killed");
      },
      () => {
        phone.moveTo("background");
        phone.moveTo("foreground");
      },
      () => void runtime.session.refresh(),
      () => void runtime.session.refresh(),
      () => phone.clock.advance(random.below(3 * HOUR_MS)),
      () => void (workspace.hasSignal = false),
      changePlans,
      () => days.slowDown(true),
      () => service.endSessions(),
      () => void (service.memberships = []),
      // From then on, the service refuses tokens that this phone takes for live.
      () => void (service.phoneAheadS = -random.below(3 * HOUR_S)),
    ];
    const { runtime } = workspace.startField(async () => {
      if (!isOver && !isCalm && random.chance(0.03)) await random.pick(misfortunes)();
      if (isOver) await never;
    });
    const { field, session, evidence } = runtime;
    const entry = createFieldEntry(runtime, { home: true, isPreview: false }, phone.clock);

    function look() {
      if (isOver) return;
      const { grant, downloads, queue, draft } = field.getSnapshot();
      const shown = [...downloads, ...queue, draft].filter((record) => record !== null);
      const everything = [...shown, grant, session.getSnapshot()];
      const isTheirs = everything.every((record) => record === null || record.userId === userId);
      if (!isTheirs || (!grant && shown.length > 0)) wronglyShown ??= everything;
    }
    field.subscribe(look);
    session.subscribe(look);
    return { runtime, entry, takePhoto: takeSampleInto(evidence), end: () => void (isOver = true) };
  }

  /** Nobody waits for this change: the server may be in the middle of another transaction, and has one at a time. */
  function changePlans() {
    plans += 1;
    void workspace.company.plan(COMPANY, someChange(random, [USER, USER_2], `trip-${plans}`));
  }

  const days = {
    workspace,
    saved,
    app: () => app,
    userId: () => userId,
    setCalm(calm: boolean) {
      isCalm = calm;
      workspace.hasSignal = true;
      days.slowDown(false);
      service.memberships = [membership("driver")];
    },
    /** The line carries all but photos. */
    slowDown(isSlow: boolean) {
      workspace.onWay = (operation) => {
        if (isSlow && /^[0-9a-f]{8}-/.test(operation)) throw new Error("Too late");
      };
    },
    async save(draft: FieldDraft) {
      const isSaved = await app.runtime.field.save(draft);
      if (isSaved) saved.push(draft);
      return isSaved;
    },
    async signIn(next: string) {
      userId = next;
      service.userId = next;
      await signin(app.runtime.account, workspace);
    },
    /** One step of the user, until nothing goes on by itself any more or the app has ended. */
    async live(step: () => unknown) {
      const done = Promise.resolve(step()).then(rest, rest);
      const end = await Promise.race([done, killed.promise]);
      expect(wronglyShown).toBeUndefined();
      if (end === "killed" || isShut()) await days.restart();
    },
    open: () =>
      days.live(async () => {
        await app.runtime.initialize();
        await app.runtime.account.restore();
      }),
    async restart() {
      killed = deferred();
      // The timers of the old app go on, and reach nothing any more.
      app.end();
      await workspace.kill();
      app = startApp();
      await days.open();
    },
  };

  /** The end of somebody's work offline could not be stored: only another start opens anything again. */
  const isShut = () => app.runtime.field.getSnapshot().message.startsWith("Offline access could not");

  async function rest() {
    const { account, field } = app.runtime;
    for (let quiet = 0; quiet < 4 && !isShut(); quiet += 1) {
      await new Promise((resolve) => setImmediate(resolve));
      const { busy, sending } = field.getSnapshot();
      if (account.getSnapshot().busy || busy || sending !== "") quiet = 0;
    }
  }
  return days;
}

type Days = Awaited<ReturnType<typeof startDays>>;

/** What the user of the phone does next, as its screens let them. */
function nextStep(random: Random, days: Days): () => unknown {
  const { app, save, signIn, userId } = days;
  const { runtime, entry, takePhoto } = app();
  const { account, field } = runtime;
  const { kind, unlock } = account.getSnapshot();
  // The signal comes back, and the office has noticed its mistake.
  if (random.chance(0.2)) days.setCalm(false);
  if (entry.getSnapshot().screen === "driver") {
    if (random.chance(0.05)) return () => account.signout();
    return nextDriverStep(random, field, { takePhoto, save });
  }
  if (kind === "signed_out") return () => signIn(random.chance(0.6) ? userId() : random.pick([USER, USER_2]));
  if (kind === "recovery_required") return account.settle;
  if (unlock) return account.unlock;
  return random.pick([account.restore, entry.open]);
}

/**
 * In the end, each of the drivers signs in once more, and saves the last report in a dead spot, in which their
 * token may end. What is left arrives while the app stays open. Only the phone's lock may still be asked for.
 */
async function finish(random: Random, days: Days, driverId: string) {
  const { app, workspace, signIn, save, live, slowDown } = days;
  const { account, field } = app().runtime;
  const { phone, service } = workspace;
  await live(account.unlock);
  await live(account.restore);
  await live(account.settle);
  if (account.getSnapshot().kind !== "signed_out") await live(() => account.signout());
  await live(() => signIn(driverId));
  await until(field, () => field.getSnapshot().grant);
  await live(() => {});
  const isOpenedByLock = random.chance(0.5);
  if (isOpenedByLock) {
    phone.moveTo("background");
    phone.moveTo("foreground");
    await live(account.unlock);
  }
  workspace.hasSignal = false;
  slowDown(true);
  await finishReport(field, { save });
  service.phoneAheadS = -random.below(3 * HOUR_S);
  phone.clock.advance(random.below(2 * HOUR_MS));
  await live(() => {});
  if (!isOpenedByLock) await live(account.unlock);
  for (let minute = 1; minute <= 10; minute += 1) {
    workspace.hasSignal = minute > 2;
    slowDown(minute <= 4);
    phone.clock.advance(MINUTE_MS);
    await live(() => {});
    // Their token may end only now.
    if (!isOpenedByLock) await live(account.unlock);
  }
  expect(unsentReports(field)).toEqual([]);
  const claims = await workspace.company.claims(COMPANY);
  const bytesOf = (reports: readonly { wire: FieldWire }[]) =>
    reports.map(({ wire }) => wire.bytes).toSorted();
  expect(bytesOf(claims.filter(({ authorId }) => authorId === driverId))).toEqual(
    bytesOf(field.getSnapshot().queue),
  );
}

test("whatever happens to a phone, each saved report reaches the company once, and nobody sees another's", async () => {
  await forSeeds(15, async (random) => {
    const days = await startDays(random);
    await days.open();
    days.setCalm(false);
    for (let step = 0; step < STEPS; step += 1) await days.live(nextStep(random, days));
    days.setCalm(true);
    await days.restart();
    for (const driverId of [USER, USER_2]) await finish(random, days, driverId);
    const claims = await days.workspace.company.claims(COMPANY);
    for (const draft of days.saved) {
      const arrived = claims.filter(({ claim }) => claim.sourceId === draft.sourceId);
      expect(arrived.map(({ claim }) => claim)).toEqual([await draftClaim(draft, digest)]);
    }
    await days.workspace.kill();
  });
});
