import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import type { Happening } from "../../../test-support/moments";
import { forSeeds, type Random } from "../../../test-support/random";
import { digest } from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import { createDriverPhone, driver2, startCompany } from "../../../test-support/workspaces/driver-phone";
import {
  claimIn,
  finishReport,
  nextDriverStep,
  unsentReports,
} from "../../../test-support/workspaces/driver-steps";
import { someChange } from "../../../test-support/workspaces/office-changes";
import { FieldError } from "../../field-protocol/field-error";
import { LateEvidence } from "../../field-protocol/synchronizer";
import { draftClaim, type FieldDraft } from "../draft";
import { createFieldSyncCoordinator, keepTrying } from "../sync-coordinator";
import { keepReading } from "../trip-reading";
import type { FieldController } from "./field-controller";

const STEPS = 20;
const HOUR_MS = 3_600_000;
const MINUTE_MS = 60_000;

/** Two drivers share a phone on which everything can happen, between any two steps of its app. */
async function startDays(random: Random) {
  const company = await startCompany();
  const phone = await createDriverPhone(company);
  let user = driver;
  let controller!: FieldController;
  let killed = deferred<"killed">();
  /** A killed app stops everywhere: in the driver's step, and in what it was sending beside it. */
  let isKilled = false;
  const never = new Promise<never>(() => {});
  let signedOut = Promise.resolve();
  /** The photos that each report was shown with. */
  const photosOf = new Map<string, readonly string[]>();
  /** The reports of which a driver was told that they are saved. */
  const saved: FieldDraft[] = [];

  /**
   * The first time that a screen showed something wrong. If it were thrown at once, it would pass for a lost
   * answer.
   */
  let wronglyShown: unknown;
  /** Until `isDeadUntil` nothing reaches the company. Until `isSlowUntil` many photos don't. */
  const weather = { isDeadUntil: 0, isSlowUntil: 0 };
  let stopSending = () => {};
  let plans = 0;

  async function startApp() {
    const run = await phone.start();
    ({ controller } = run);
    isKilled = false;
    const session = { getSnapshot: () => phone.lease, subscribe: () => () => {} };
    const { now } = phone.clock;
    const sender = { ...controller, sync: controller.send };
    const coordinator = createFieldSyncCoordinator(sender, session, async () => {}, now);
    const stopTrying = keepTrying(controller, phone.clock, () => () => {});
    const stopReading = keepReading(controller, session, phone.clock, () => () => {});
    stopSending = () => {
      stopTrying();
      stopReading();
      coordinator.dispose();
    };
    controller.subscribe(() => {
      if (isKilled || run.controller !== controller) return;
      try {
        look();
      } catch (failure) {
        wronglyShown ??= failure;
      }
    });
  }

  /** Checks that the screen shows only the present driver's records, and that a report loses no photo. */
  function look() {
    const { grant, downloads, queue, draft } = controller.getSnapshot();
    const shown = [...downloads, ...queue, ...(draft ? [draft] : [])];
    expect(grant ? [] : shown).toEqual([]);
    for (const { userId } of shown) expect(userId).toBe(user.userId);
    if (!draft) return;
    expect(queue.map((record) => claimIn(record).sourceId)).not.toContain(draft.sourceId);
    const photos = draft.photos.map(({ id }) => id);
    expect(photos).toEqual(expect.arrayContaining([...(photosOf.get(draft.sourceId) ?? [])]));
    photosOf.set(draft.sourceId, photos);
  }

  function signIn(next: typeof driver) {
    if (next !== user) controller.lock();
    user = next;
    phone.signIn(next);
  }

  /** Dead spots and slow lines can last longer than the random days. */
  const underWeather =
    (happening: Happening): Happening =>
    (moment) => {
      if (isKilled) return never;
      const now = phone.clock.now();
      const isOnWay = moment === "before send" || moment === "before download";
      if (isOnWay && now < weather.isDeadUntil) throw new FieldError("unavailable");
      if (moment === "before send" && now < weather.isSlowUntil && random.chance(0.5))
        throw new LateEvidence();
      return happening(moment);
    };
  const someMinutes = () => phone.clock.now() + random.below(20) * MINUTE_MS;
  function worsen() {
    weather.isDeadUntil = someMinutes();
    weather.isSlowUntil = someMinutes();
  }

  /** Nobody waits for the change, because the server has one transaction at a time. */
  function changePlans() {
    plans += 1;
    const change = someChange(random, [driver.userId, driver2.userId], `trip-${plans}`);
    void company.plan(change);
  }

  const lose = () => {
    throw new Error("Lost");
  };
  const kill = () => {
    isKilled = true;
    killed.resolve("killed");
    return never;
  };
  const misfortunes: (() => void | Promise<void>)[] = [
    lose,
    lose,
    kill,
    () => controller.lock(),
    () => controller.lock(),
    () => void (phone.lease = null),
    () => phone.signIn(user),
    () => phone.clock.advance(random.below(3 * HOUR_MS)),
    worsen,
    changePlans,
    changePlans,
    () => signIn(random.pick([driver, driver2])),
    () => void (signedOut = controller.signout(user.userId).catch(() => {})),
  ];

  await startApp();
  return {
    company,
    phone,
    photosOf,
    saved,
    signIn,
    controller: () => controller,
    user: () => user,
    async save(draft: FieldDraft) {
      const isSaved = await controller.save(draft);
      if (isSaved) saved.push(draft);
      return isSaved;
    },
    setCalm(isCalm: boolean) {
      phone.happening = underWeather(() =>
        isCalm || !random.chance(0.06) ? undefined : random.pick(misfortunes)(),
      );
    },
    /** The phone stays on, with the app in front, until it has nothing more to do by itself. */
    async wait(isDone: () => boolean) {
      for (let minutes = 0; minutes < 60 && !isDone(); minutes += 1) {
        phone.clock.advance(MINUTE_MS);
        await rest();
      }
    },
    worsen,
    /** Runs one step of the driver until it ends, or the app is killed. */
    async live(step: () => unknown) {
      const done = Promise.resolve(step()).catch(() => {});
      const end = await Promise.race([done.then(signedOutAtLast), killed.promise]);
      if (wronglyShown) throw wronglyShown;
      if (end === "killed") await restart();
    },
    restart,
  };

  async function rest() {
    for (let quiet = 0; quiet < 4; quiet += 1) {
      await new Promise((resolve) => setImmediate(resolve));
      const { busy, sending } = controller.getSnapshot();
      if (busy || sending !== "") quiet = 0;
    }
  }

  /** Another sign-out may have begun during this one. */
  async function signedOutAtLast(): Promise<void> {
    const last = signedOut;
    await last;
    if (signedOut !== last) await signedOutAtLast();
  }

  async function restart() {
    killed = deferred();
    signedOut = Promise.resolve();
    stopSending();
    await phone.kill();
    await startApp();
  }
}

type Days = Awaited<ReturnType<typeof startDays>>;

/** What drivers do next, as their screens let them. */
function nextStep(random: Random, { phone, controller, user, save }: Days): () => unknown {
  const field = controller();
  if (!field.getSnapshot().grant) {
    if (!phone.lease) phone.signIn(user());
    return random.chance(0.5) ? field.download : () => field.unlock(user());
  }
  return nextDriverStep(random, field, { takePhoto: phone.takePhoto, save });
}

/**
 * From now on the phone stays on. The driver saves the open report and presses nothing more, and all reports
 * arrive.
 */
async function finish({ phone, controller, user, save, photosOf, company, worsen, wait }: Days) {
  const field = controller();
  phone.signIn(user());
  for (let minutes = 0; !(await field.download()); minutes += 1) {
    // This loop waits only for promises, so the test's time-out could not end it.
    if (minutes === 60) throw new Error(`No download in an hour: ${field.getSnapshot().message}`);
    phone.clock.advance(MINUTE_MS);
  }
  worsen();
  await finishReport(field, { save });
  await wait(() => unsentReports(field).length === 0);
  expect(unsentReports(field)).toEqual([]);

  const sent = (await company.claims()).filter(({ authorId }) => authorId === user().userId);
  const { queue } = field.getSnapshot();
  expect(sent.map(({ wire }) => wire.bytes).sort()).toEqual(queue.map(({ wire }) => wire.bytes).sort());
  for (const { claim } of sent) {
    expect(claim.evidence.map(({ id }) => id)).toEqual(photosOf.get(claim.sourceId) ?? []);
    await phone.verify(user(), claim.sourceId, claim.evidence);
  }
}

test("whatever happens to a phone, each saved report arrives once, whole, and nobody sees another's", async () => {
  await forSeeds(80, async (random) => {
    const days = await startDays(random);
    days.signIn(driver);
    days.setCalm(false);
    for (let step = 0; step < STEPS; step += 1) await days.live(nextStep(random, days));
    days.setCalm(true);
    // A sign-out that failed keeps the workspace locked until the app is started again.
    if (days.controller().getSnapshot().busy || random.chance(0.5)) await days.restart();
    await finish(days);
    days.signIn(days.user() === driver ? driver2 : driver);
    await finish(days);
    const claims = new Map((await days.company.claims()).map(({ claim }) => [claim.sourceId, claim]));
    for (const draft of days.saved) {
      expect(claims.get(draft.sourceId)).toEqual(await draftClaim(draft, digest));
    }
    await days.phone.kill();
  });
});
