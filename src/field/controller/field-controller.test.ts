import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { driver } from "../../../test-support/records/money";
import {
  createDriverPhone,
  driver2,
  EIGHT_HOURS_MS,
  failingAt,
  onceAt,
  startCompany,
} from "../../../test-support/workspaces/driver-phone";
import { manilaDate } from "../../basics/dates";
import { isUnsent, QueueFull } from "../../field-protocol/queue";
import { UnreadableEvidence } from "../../field-protocol/synchronizer";
import type { FieldDraft } from "../draft";
import type { FieldController } from "./field-controller";

const NOT_CONFIRMED =
  "Could not confirm this step. Keep original saved reports and photos. Reopen or sync to check their status.";
const NOT_VERIFIED =
  "Local records could not be verified. The workspace is locked. Preserve your original reports and reopen to check their state.";

/** A driver at work: signed in, with today's trips on the phone. */
async function driverAtWork() {
  const company = await startCompany();
  const phone = await createDriverPhone(company);
  phone.signIn();
  const { controller, store } = await phone.start();
  expect(await controller.download()).toBe(true);
  return { phone, controller, store, company };
}

function begin(controller: FieldController, kind: FieldDraft["kind"] = "expense"): FieldDraft {
  const { downloads, grant } = controller.getSnapshot();
  expect(controller.begin(downloads[0]!, kind, grant!)).toBe(true);
  return draftOf(controller);
}
const draftOf = (controller: FieldController) => controller.getSnapshot().draft!;

/** A toll that can be saved. */
function enterToll(controller: FieldController): FieldDraft {
  begin(controller);
  expect(controller.edit(draftOf(controller), { amount: "250", description: "Skyway" })).toBe(true);
  return draftOf(controller);
}

test("a download opens eight hours of work, which end to the millisecond and begin anew with the next", async () => {
  const { phone, controller } = await driverAtWork();
  expect(controller.getSnapshot()).toMatchObject({
    grant: { expiresAt: phone.clock.now() + EIGHT_HOURS_MS },
    message: "Assignments saved on phone. Sample offline unlock is available for eight hours.",
    busy: false,
  });
  await controller.download();
  const { downloads } = controller.getSnapshot();
  expect(downloads.map(({ tripId }) => tripId)).toEqual(["trip-b-driver-1", "trip-a-driver-1"]);

  phone.clock.advance(EIGHT_HOURS_MS - 1);
  controller.expire();
  expect(controller.getSnapshot().grant).not.toBeNull();
  phone.clock.advance(1);
  controller.expire();
  expect(controller.getSnapshot()).toMatchObject({ grant: null, downloads: [] });
  expect(await controller.unlock(driver)).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ grant: null, message: NOT_CONFIRMED });

  phone.signIn();
  expect(await controller.download()).toBe(true);
});

test("a phone that has lost its time reports on the day of its trips", async () => {
  const { phone, controller, company } = await driverAtWork();
  const { downloadedAt } = controller.getSnapshot().downloads[0]!;
  phone.clock.advance(Date.parse("2020-01-01") - phone.clock.now());
  const draft = enterToll(controller);
  expect(draft).toMatchObject({ date: manilaDate(downloadedAt), capturedAt: "2020-01-01T00:00:00.000Z" });
  const inDays = (days: number) => manilaDate(Date.parse(downloadedAt) + days * 86_400_000);
  controller.edit(draft, { date: inDays(2) });
  expect(await controller.validate(draftOf(controller))).toBe(false);
  controller.edit(draftOf(controller), { date: inDays(0) });
  expect(await controller.save(draftOf(controller))).toBe(true);
  phone.signIn();
  await controller.send();
  expect(await company.claims()).toMatchObject([{ claim: { payload: { incurredDate: inDays(0) } } }]);
});

test("a half-typed report outlasts a lock, for its driver alone", async () => {
  const { phone, controller } = await driverAtWork();
  const before = enterToll(controller);
  controller.lock();
  expect(controller.getSnapshot()).toMatchObject({ grant: null, draft: null, queue: [], downloads: [] });
  // An unlock that is refused loses nothing of the first driver's report.
  expect(await controller.unlock(driver2)).toBe(false);
  expect(controller.getSnapshot().draft).toBeNull();

  expect(await controller.unlock(driver)).toBe(true);
  const { draft, grant } = controller.getSnapshot();
  expect(draft).toEqual({ ...before, interactionId: grant!.leaseId });
  expect(controller.edit(before, { amount: "1" })).toBe(false);
  expect(await controller.discard(before)).toBe(false);

  phone.signIn(driver2);
  expect(await controller.download()).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({ grant: { userId: "driver-2" }, draft: null });
  expect(await controller.unlock(driver)).toBe(true);
  expect(controller.getSnapshot().draft).toBeNull();

  enterToll(controller);
  controller.lock(true);
  await controller.unlock(driver);
  expect(controller.getSnapshot().draft).toBeNull();
});

test("a keystroke is shown once, and written nowhere", async () => {
  const { phone, controller } = await driverAtWork();
  const draft = begin(controller);
  let shown = 0;
  controller.subscribe(() => (shown += 1));
  phone.happening = (moment) => expect.unreachable(moment);
  expect(controller.edit(draft, { amount: "2" })).toBe(true);
  expect(draftOf(controller)).toEqual({ ...draft, amount: "2" });
  expect(shown).toBe(1);
});

test("a report is begun under the present unlock, for a trip on the phone, one at a time", async () => {
  const { controller } = await driverAtWork();
  const { downloads, grant } = controller.getSnapshot();
  const [download] = downloads;
  await controller.unlock(driver);
  const now = controller.getSnapshot().grant!;
  expect(controller.begin(download!, "expense", grant!)).toBe(false);
  expect(controller.begin({ ...download!, receiptId: "another" }, "expense", now)).toBe(false);
  expect(controller.begin(download!, "expense", now)).toBe(true);
  expect(controller.begin(download!, "expense", now)).toBe(false);
});

test("photos join the report, up to its kind's number, and a cancelled camera adds none", async () => {
  const { phone, controller, store } = await driverAtWork();
  const photo = () => controller.photo(draftOf(controller), phone.takePhoto);
  begin(controller, "collection");
  expect(await photo()).toBe(false);
  await controller.discard(draftOf(controller));

  begin(controller);
  const { pictures } = phone.camera;
  phone.camera.pictures = null;
  expect(await photo()).toBe(true);
  expect(await store.drafts.read(driver)).toMatchObject({
    phase: "ready",
    revision: 2,
    draft: { photos: [] },
  });
  phone.camera.pictures = pictures;
  for (let taken = 0; taken < 3; taken += 1) expect(await photo()).toBe(true);
  const { photos } = draftOf(controller);
  expect(await store.drafts.read(driver)).toMatchObject({ phase: "ready", revision: 8, draft: { photos } });
  await expect(photo()).rejects.toThrow("invalid");
  expect(photos).toHaveLength(3);

  // The photos of a discarded report stay on the phone: they may be the only proof.
  const { sourceId } = draftOf(controller);
  expect(await controller.discard(draftOf(controller))).toBe(true);
  expect(await store.drafts.read(driver)).toBeNull();
  await phone.verify(driver, sourceId, photos);
});

test.each<[string, string, (controller: FieldController) => void]>([
  ["left for the camera and back", "before camera", (controller) => controller.lock()],
  ["locked with the photo taken", "after camera", (controller) => controller.lock()],
])("an app that is %s shows the photo to its driver", async (_case, when, leave) => {
  const { phone, controller } = await driverAtWork();
  const draft = enterToll(controller);
  phone.happening = onceAt(when, () => leave(controller));
  expect(await controller.photo(draft, phone.takePhoto)).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({ grant: null, draft: null, busy: false });
  await controller.unlock(driver);
  expect(draftOf(controller)).toMatchObject({ amount: "250", photos: [{ mime: "image/jpeg" }] });
  // What is typed after the photo is in memory alone.
  controller.edit(draftOf(controller), { amount: "300" });
  controller.lock();
  await controller.unlock(driver);
  expect(draftOf(controller)).toMatchObject({ amount: "300", photos: [{ mime: "image/jpeg" }] });
  expect(await controller.save(draftOf(controller))).toBe(true);
});

test("an app that is ended while the camera is open keeps the entries, and goes on without that photo", async () => {
  const { phone, controller } = await driverAtWork();
  await controller.photo(enterToll(controller), phone.takePhoto);
  controller.edit(draftOf(controller), { amount: "300" });
  const draft = draftOf(controller);
  await new Promise<void>((resolve) => {
    phone.happening = onceAt("after camera", () => {
      resolve();
      return new Promise(() => {});
    });
    void controller.photo(draft, phone.takePhoto);
  });
  phone.happening = () => {};
  await phone.kill();

  const next = (await phone.start()).controller;
  expect(await next.unlock(driver)).toBe(true);
  const restored = { ...draft, interactionId: next.getSnapshot().grant!.leaseId };
  expect(next.getSnapshot()).toMatchObject({ draft: restored, photoRecovery: true });
  const refusals = [
    next.edit(draftOf(next), { amount: "1" }),
    await next.save(draftOf(next)),
    await next.photo(draftOf(next), phone.takePhoto),
  ];
  expect(refusals).toEqual([false, false, false]);
  expect(await next.resumePhoto(draftOf(next))).toBe(true);
  expect(next.getSnapshot()).toMatchObject({
    photoRecovery: false,
    message: "Draft restored. The unfinished photo was not attached. Take or choose it again before saving.",
  });
  expect(await next.photo(draftOf(next), phone.takePhoto)).toBe(true);
  expect(await next.save(draftOf(next))).toBe(true);
  expect(next.getSnapshot().queue).toHaveLength(1);
});

test.each([
  ["before the camera opens", 1, { photoRecovery: true, draft: { photos: [] } }],
  ["with the photo taken", 2, { photoRecovery: false, draft: { photos: [{ mime: "image/jpeg" }] } }],
])("a checkpoint whose answer is lost %s is looked up before anything else", async (_case, which, found) => {
  const { phone, controller } = await driverAtWork();
  const draft = enterToll(controller);
  let writes = 0;
  phone.happening = (moment) => {
    if (moment === "after drafts.write" && (writes += 1) === which) throw new Error("Lost");
  };
  expect(await controller.photo(draft, phone.takePhoto)).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ checkpointRecovery: true, message: NOT_CONFIRMED });
  expect(controller.edit(draft, { amount: "1" })).toBe(false);
  expect(await controller.discard(draft)).toBe(false);
  expect(await controller.refresh()).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({ checkpointRecovery: false, ...found });
});

test("what the driver may no longer do after the grant's time is refused aloud", async () => {
  const { phone, controller } = await driverAtWork();
  const draft = enterToll(controller);
  phone.happening = failingAt("before camera");
  expect(await controller.photo(draft, phone.takePhoto)).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ photoRecovery: true, message: NOT_CONFIRMED });
  phone.clock.advance(EIGHT_HOURS_MS);
  await expect(controller.resumePhoto(draft)).rejects.toThrow("forbidden");
});

test("a report is checked, saved and sent, each once", async () => {
  const { phone, controller, store, company } = await driverAtWork();
  begin(controller, "delivery");
  controller.edit(draftOf(controller), { outcome: "failed", reason: " " });
  expect(await controller.validate(draftOf(controller))).toBe(false);
  expect(controller.getSnapshot().message).toBe(
    "Check required fields, amounts, date and actual quantities before saving. Delivery reason or note is required (up to 500 characters).",
  );
  controller.edit(draftOf(controller), { reason: "The gate was closed" });
  await controller.photo(draftOf(controller), phone.takePhoto);
  const draft = draftOf(controller);
  expect(await controller.validate(draft)).toBe(true);
  expect(await controller.sync()).toBe(false);

  expect(await controller.save(draft)).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({
    draft: null,
    queue: [{ transfer: "saved" }],
    message: "Saved on phone. Upload and Office review are separate steps.",
  });
  expect(await store.drafts.read(driver)).toBeNull();
  expect(await controller.save(draft)).toBe(false);

  expect(await controller.sync()).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({
    queue: [{ transfer: "uploaded" }],
    message: "Queue checked. Each report shows its upload and Office review status.",
  });
  expect(await company.claims()).toMatchObject([
    {
      claim: { sourceId: draft.sourceId, evidence: draft.photos, payload: { reason: "The gate was closed" } },
    },
  ]);
  phone.lease = null;
  await expect(controller.sync()).rejects.toThrow("forbidden");
});

test.each([
  ["the phone kept the report, and its answer was lost", "after queue.insert"],
  ["the app was ended between the report and its checkpoint", "before drafts.clear"],
  ["the checkpoint went, and the answer was lost", "after drafts.clear"],
])("a report is saved once when %s", async (_case, moment) => {
  const { phone, controller, store } = await driverAtWork();
  await controller.photo(enterToll(controller), phone.takePhoto);
  const draft = draftOf(controller);
  phone.happening = failingAt(moment);
  const isSaved = await controller.save(draft);
  const isOpen = !isSaved;
  expect(isOpen).toBe(moment !== "after queue.insert");
  expect(controller.getSnapshot().checkpointRecovery).toBe(isOpen);
  expect(await controller.save(draft)).toBe(false);

  await controller.refresh();
  expect(controller.getSnapshot()).toMatchObject({
    draft: null,
    queue: [{ transfer: "saved" }],
    checkpointRecovery: false,
  });
  expect(await store.drafts.read(driver)).toBeNull();
});

test.each(["before queue.insert", "after queue.insert", "before drafts.clear"])(
  "a report is saved although the phone is put away at once: %s",
  async (moment) => {
    const { phone, controller, store } = await driverAtWork();
    await controller.photo(enterToll(controller), phone.takePhoto);
    phone.happening = onceAt(moment, () => controller.lock());
    expect(await controller.save(draftOf(controller))).toBe(true);
    expect(controller.getSnapshot()).toMatchObject({ grant: null, queue: [], busy: false, message: "" });
    // The checkpoint is gone, even if the phone ends the app before the driver comes back.
    expect(await store.drafts.read(driver)).toBeNull();
    await controller.unlock(driver);
    expect(controller.getSnapshot()).toMatchObject({ draft: null, queue: [{ transfer: "saved" }] });
  },
);

test("a sign-out ends a save that has not reached the phone's records", async () => {
  const { phone, controller } = await driverAtWork();
  phone.happening = onceAt("before queue.insert", () => controller.lock(true));
  expect(await controller.save(enterToll(controller))).toBe(false);
  await controller.unlock(driver);
  expect(controller.getSnapshot()).toMatchObject({ draft: null, queue: [] });
});

test("a refusal is shown in its own words, and the report can go on", async () => {
  const { phone, controller } = await driverAtWork();
  phone.happening = failingAt("before queue.insert", new QueueFull());
  expect(await controller.save(enterToll(controller))).toBe(false);
  expect(controller.getSnapshot().message).toMatch(/^This phone holds 1,000 reports/);
  controller.edit(draftOf(controller), { amount: "0" });
  expect(await controller.save(draftOf(controller))).toBe(false);
  expect(controller.getSnapshot().message).toBe("Expense amount must be greater than zero.");
  controller.edit(draftOf(controller), { amount: "250" });
  expect(await controller.save(draftOf(controller))).toBe(true);
});

test("a photo that can't be read keeps one report back, and the driver is told", async () => {
  const { phone, controller } = await driverAtWork();
  await controller.save(enterToll(controller));
  await controller.save(enterToll(controller));
  phone.happening = failingAt("before send", new UnreadableEvidence());
  expect(await controller.sync()).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({
    queue: [{ transfer: "uncertain" }, { transfer: "uploaded" }],
    message:
      "A saved report was not sent, because a photo of it can't be read on this phone. The other reports were checked.",
  });
  phone.happening = failingAt("before send", new UnreadableEvidence());
  await controller.send();
  expect(controller.getSnapshot().message).toMatch(/ Tell the Office what that report says\.$/);
  expect(await controller.sync()).toBe(true);
});

test("when nothing waits any more, sending that fails by itself tells the driver nothing", async () => {
  const { phone, controller } = await driverAtWork();
  const { message: downloaded } = controller.getSnapshot();
  await controller.save(enterToll(controller));
  await controller.send();
  await controller.download();
  phone.happening = failingAt("before send");
  expect(await controller.send()).toBe(false);
  expect(controller.getSnapshot().message).toBe(downloaded);

  await controller.save(enterToll(controller));
  phone.happening = failingAt("before send");
  await controller.send();
  expect(controller.getSnapshot().message).toMatch(/^Your reports are saved on this phone/);
  // The report arrives, and then the signal goes.
  phone.happening = (moment) => {
    if (moment === "before send" && !controller.getSnapshot().queue.some(isUnsent))
      throw new Error("No signal");
  };
  expect(await controller.send()).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({
    queue: [{ transfer: "uploaded" }, { transfer: "uploaded" }],
    message: "",
  });
});

test("while a report is on its way, the driver enters, photographs and saves the next", async () => {
  const { phone, controller } = await driverAtWork();
  await controller.save(enterToll(controller));
  const answered = deferred();
  phone.happening = onceAt("before send", () => answered.promise);
  const sending = controller.send();
  expect(controller.getSnapshot()).toMatchObject({ busy: false, sending: "Sending report 1 of 1" });
  expect(await controller.send()).toBe(false);
  expect(await controller.photo(enterToll(controller), phone.takePhoto)).toBe(true);
  const draft = draftOf(controller);
  expect(await controller.save(draft)).toBe(true);
  expect(controller.getSnapshot().sending).toBe("Sending report 1 of 2");

  // What was sent doesn't disturb the next report, either.
  const next = enterToll(controller);
  answered.resolve();
  expect(await sending).toBe(true);
  expect(controller.getSnapshot()).toMatchObject({
    draft: next,
    queue: [{ transfer: "uploaded" }, { transfer: "saved" }],
    sending: "",
    message: "",
  });
  await controller.save(next);
  // `sync` waits for what `send` has under way.
  expect(await Promise.all([controller.send(), controller.sync()])).toEqual([true, true]);
  expect(controller.getSnapshot().queue.map(({ transfer }) => transfer)).toEqual(Array(3).fill("uploaded"));
});

test.each<[string, (controller: FieldController) => unknown]>([
  ["a lock", (controller) => controller.lock()],
  ["a download", (controller) => controller.download()],
])("%s ends sending at once, and what was on its way is settled later", async (_case, overtake) => {
  const { phone, controller, company } = await driverAtWork();
  await controller.save(enterToll(controller));
  const answered = deferred();
  const arrived = deferred();
  phone.happening = onceAt("after send", () => {
    arrived.resolve();
    return answered.promise;
  });
  const sending = controller.send();
  await arrived.promise;
  await overtake(controller);
  expect(await sending).toBe(false);
  expect(controller.getSnapshot().sending).toBe("");
  await controller.unlock(driver);
  expect(await controller.send()).toBe(true);
  answered.resolve();
  await expect
    .poll(() => controller.getSnapshot().queue)
    .toMatchObject([{ transfer: "uploaded", attempts: 1 }]);
  expect(await company.claims()).toHaveLength(1);
});

test.each<[string, boolean, (window2: FieldController) => Promise<unknown>]>([
  ["saves its own", false, (window2) => window2.save(draftOf(window2))],
  ["is opened again", true, (window2) => (window2.lock(), window2.unlock(driver))],
  ["downloads", true, (window2) => (window2.lock(), window2.download())],
])(
  "of two windows with the same report, the second learns of the first one's entries when it %s",
  async (...row) => {
    const [, isDone, next] = row;
    const { phone, controller } = await driverAtWork();
    await controller.photo(enterToll(controller), phone.takePhoto);
    const [window2, window3] = [(await phone.start()).controller, (await phone.start()).controller];
    await window2.unlock(driver);
    await window3.unlock(driver);
    window2.edit(draftOf(window2), { amount: "300" });
    expect(await controller.save(draftOf(controller))).toBe(true);
    // Nothing was entered in this window, so nothing is missing in the saved report.
    await window3.refresh();
    expect(window3.getSnapshot()).toMatchObject({ draft: null, message: "" });

    expect(await next(window2)).toBe(isDone);
    const told = {
      draft: null,
      message:
        "This report was saved already, with other entries. What you entered here was not saved: tell the Office what must be changed.",
    };
    expect(window2.getSnapshot()).toMatchObject(told);
    // Reports are then sent by themselves, and the message stays.
    expect(await window2.send()).toBe(true);
    expect(window2.getSnapshot()).toMatchObject({ ...told, queue: [{ transfer: "uploaded" }] });
  },
);

test("an unlock or a download that was overtaken opens nothing", async () => {
  const { phone, controller, store } = await driverAtWork();
  const stored = await store.grant(driver);
  phone.happening = onceAt("after download", () => phone.signIn());
  expect(await controller.download()).toBe(false);
  expect(await store.grant(driver)).toEqual(stored);

  // The new grant is stored, so it must be used, even though the lease has changed: photos need the stored grant.
  phone.happening = onceAt("after saveDownloads", () => phone.signIn());
  expect(await controller.download()).toBe(true);
  phone.happening = () => {};
  expect(await controller.photo(begin(controller), phone.takePhoto)).toBe(true);

  for (const when of ["after grant", "after downloads"]) {
    controller.lock();
    phone.happening = onceAt(when, () => controller.lock());
    expect(await controller.unlock(driver)).toBe(false);
    expect(controller.getSnapshot()).toMatchObject({ grant: null, draft: null, message: "" });
  }
});

test("records that nothing explains lock the workspace, and stay as they are", async () => {
  const { phone, controller, store } = await driverAtWork();
  await controller.photo(enterToll(controller), phone.takePhoto);
  const kept = (await store.drafts.read(driver))!;
  const theirs = { ...kept, revision: kept.revision + 1, attemptId: "another-app" };
  await store.drafts.write(kept, theirs, controller.getSnapshot().grant!, phone.clock.now, () => {});
  expect(await controller.refresh()).toBe(false);
  expect(controller.getSnapshot()).toMatchObject({ grant: null, draft: null, message: NOT_VERIFIED });
  expect(await store.drafts.read(driver)).toEqual(theirs);
});

test("signing out ends offline work, and what the phone could not store keeps the workspace locked", async () => {
  const { phone, controller } = await driverAtWork();
  enterToll(controller);
  await controller.signout(driver.userId);
  expect(controller.getSnapshot()).toMatchObject({ grant: null, busy: false });
  expect(await controller.unlock(driver)).toBe(false);

  phone.signIn();
  expect(await controller.download()).toBe(true);
  expect(controller.getSnapshot().draft).toBeNull();
  phone.happening = failingAt("before disable");
  await expect(controller.signout(driver.userId)).rejects.toThrow("Fails before disable");
  controller.lock();
  expect(controller.getSnapshot()).toMatchObject({
    grant: null,
    busy: true,
    message: "Offline access could not be safely disabled. Keep this workspace locked and preserve its data.",
  });
  expect(await controller.unlock(driver)).toBe(false);
});
