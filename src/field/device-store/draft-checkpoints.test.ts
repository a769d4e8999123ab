import { expect, test } from "vitest";
import { downloaded, openFieldPhone } from "../../../test-support/phone/field-phone";
import { grant, photo } from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import type { DraftCheckpoint } from "../draft";
import { newFieldDraft } from "../draft";
import { checkpointDraft } from "../draft-checkpoint";

const stored = { ...grant, enabled: true };
const none = () => {};
const now = () => grant.expiresAt - 1;
const newId = (name: string) => {
  let ids = 0;
  return () => `${name}-${(ids += 1)}`;
};
const draft = newFieldDraft(grant, downloaded(1), "expense", newId("toll"), now(), "lease-1");
const pending = checkpointDraft(draft, "photo-1", 1, "pending");
const ready = checkpointDraft({ ...draft, photos: [photo(1)] }, "photo-1", 2, "ready");

async function openDrafts() {
  const phone = openFieldPhone();
  await phone.store.initialize();
  await phone.store.saveDownloads(driver, [downloaded(1)], stored, none);
  return { ...phone, drafts: phone.store.drafts };
}

test("a draft is there again after the app was killed while the camera was open", async () => {
  const { storage, drafts } = await openDrafts();
  expect(await drafts.read(driver)).toBeNull();
  await drafts.write(null, pending, grant, now, none);
  const nextRun = openFieldPhone(await storage.afterKill()).store.drafts;
  expect(await nextRun.read(driver)).toEqual(pending);
  await nextRun.write(pending, ready, grant, now, none);
  expect(await nextRun.read(driver)).toEqual(ready);
  await expect(nextRun.clear(pending, grant, now, none)).rejects.toThrow("conflict");
  await nextRun.clear(ready, grant, now, none);
  expect(await nextRun.read(driver)).toBeNull();
});

test("only the next step of the very draft that is stored replaces it", async () => {
  const { drafts } = await openDrafts();
  const another = newFieldDraft(grant, downloaded(1), "expense", newId("fuel"), now(), "lease-1");
  await expect(drafts.write(null, ready, grant, now, none)).rejects.toThrow("conflict");
  await drafts.write(null, pending, grant, now, none);
  const refused: [DraftCheckpoint | null, DraftCheckpoint][] = [
    [null, pending],
    [pending, { ...ready, revision: 3 }],
    [pending, checkpointDraft(another, "photo-1", 2, "ready")],
    [pending, checkpointDraft({ ...draft, requestId: "other" }, "photo-1", 2, "ready")],
    [{ ...pending, attemptId: "photo-2" }, ready],
  ];
  for (const [previous, next] of refused) {
    await expect(drafts.write(previous, next, grant, now, none)).rejects.toThrow("conflict");
  }
  const race = [ready, { ...ready, attemptId: "photo-2" }].map((next) =>
    drafts.write(pending, next, grant, now, none),
  );
  const outcomes = await Promise.allSettled(race);
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  expect(await drafts.read(driver)).toEqual(ready);
});

test("nothing is kept or cleared once the grant is no longer the driver's", async () => {
  const { store, drafts } = await openDrafts();
  await drafts.write(null, pending, grant, now, none);
  const requireRefused = async (held = grant, at = now, check = none, refusal = "forbidden") => {
    await expect(drafts.write(pending, ready, held, at, check)).rejects.toThrow(refusal);
    await expect(drafts.clear(pending, held, at, check)).rejects.toThrow(refusal);
    expect(await drafts.read(driver)).toEqual(pending);
  };
  await requireRefused({ ...grant, unlocked: false });
  await requireRefused(grant, () => grant.expiresAt);
  // The grant runs out, or the caller's lease changes, while the row is written.
  let looks = 0;
  await requireRefused(grant, () => grant.expiresAt - ((looks += 1) % 2));
  let checks = 0;
  const changed = () => {
    if ((checks += 1) % 2 === 0) throw new Error("another lease");
  };
  await requireRefused(grant, now, changed, "another lease");

  await store.saveDownloads(driver, [], { ...stored, id: "grant-2" }, none);
  await requireRefused();
  await store.saveDownloads(driver, [], stored, none);
  await store.disable(driver.userId);
  await requireRefused();
});
