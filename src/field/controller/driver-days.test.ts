import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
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
import { draftClaim, type FieldDraft } from "../draft";
import type { FieldController } from "./field-controller";

const STEPS = 20;
const HOUR_MS = 3_600_000;

/** Two drivers share a phone on which everything can happen, between any two steps of its app. */
async function startDays(random: Random) {
  const company = await startCompany();
  const phone = await createDriverPhone(company);
  let user = driver;
  let controller!: FieldController;
  let killed = deferred<"killed">();
  let signedOut = Promise.resolve();
  /** The photos that each report was shown with. */
  const photosOf = new Map<string, readonly string[]>();
  /** The reports of which a driver was told that they are saved. */
  const saved: FieldDraft[] = [];

  /** What a screen should never have shown. Thrown at once, it would pass for one more misfortune. */
  let wronglyShown: unknown;

  async function startApp() {
    ({ controller } = await phone.start());
    controller.subscribe(() => {
      try {
        look();
      } catch (failure) {
        wronglyShown ??= failure;
      }
    });
  }

  /** Whatever the screen shows is the present driver's, and what it showed of a report stays in it. */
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

  const lose = () => {
    throw new Error("Lost");
  };
  const kill = () => {
    killed.resolve("killed");
    return new Promise<never>(() => {});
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
      phone.happening = () => (isCalm || !random.chance(0.06) ? undefined : random.pick(misfortunes)());
    },
    /** One step of the driver, to its end or that of the app. */
    async live(step: () => unknown) {
      const done = Promise.resolve(step()).catch(() => {});
      const end = await Promise.race([done.then(signedOutAtLast), killed.promise]);
      if (wronglyShown) throw wronglyShown;
      if (end === "killed") await restart();
    },
    restart,
  };

  /** During one sign-out, another may begin. */
  async function signedOutAtLast(): Promise<void> {
    const last = signedOut;
    await last;
    if (signedOut !== last) await signedOutAtLast();
  }

  async function restart() {
    killed = deferred();
    signedOut = Promise.resolve();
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

/** At last there is signal, and the phone stays on: the driver ends what is open and sends everything. */
async function finish({ phone, controller, user, save, photosOf, company }: Days) {
  const field = controller();
  phone.signIn(user());
  expect(await field.download()).toBe(true);
  await finishReport(field, { save });
  for (let drains = 0; unsentReports(field).length > 0 && drains < 5; drains += 1) {
    expect(await field.sync()).toBe(true);
  }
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
