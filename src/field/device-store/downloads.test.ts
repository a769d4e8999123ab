import { expect, test } from "vitest";
import { downloaded, openFieldPhone } from "../../../test-support/phone/field-phone";
import { deliveryClaim, grant, queued } from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import type { StoredGrant } from "../device-store-port";
import { newFieldDraft } from "../draft";
import { checkpointDraft } from "../draft-checkpoint";

const { companyId, userId, id, expiresAt } = grant;
const stored: StoredGrant = { companyId, userId, id, expiresAt, enabled: true };
const none = () => {};

async function openStore() {
  const phone = openFieldPhone();
  await phone.store.initialize();
  return phone;
}
const checkpointOf = (download = downloaded(1)) =>
  checkpointDraft(
    newFieldDraft(grant, download, "expense", () => "toll", expiresAt - 1, "lease-1"),
    "photo-1",
    1,
    "pending",
  );

test("a download and its grant are stored together, or neither is", async () => {
  const { storage, store } = await openStore();
  const trips = [downloaded(1), downloaded(2)];
  await store.saveDownloads(driver, trips, stored, none);
  expect(await store.downloads(driver)).toEqual([trips[1], trips[0]]);
  expect(await store.grant(driver)).toEqual(stored);

  const next = { ...stored, id: "grant-2", expiresAt: expiresAt + 1 };
  const refusals: [readonly (typeof trips)[0][], StoredGrant, () => void, string][] = [
    [[downloaded(3), trips[0]!], next, none, "UNIQUE"],
    [[downloaded(3)], next, () => expect.fail("another lease"), "another lease"],
    [[{ ...downloaded(3), userId: "driver-2" }], next, none, "invalid"],
    [[], { ...next, userId: "driver-2" }, none, "forbidden"],
    [[], { ...next, enabled: false }, none, "forbidden"],
  ];
  for (const [downloads, wanted, check, refusal] of refusals) {
    await expect(store.saveDownloads(driver, downloads, wanted, check)).rejects.toThrow(refusal);
  }
  const nextRun = openFieldPhone(await storage.afterKill()).store;
  expect(await nextRun.downloads(driver)).toEqual([trips[1], trips[0]]);
  expect(await nextRun.grant(driver)).toEqual(stored);
  await nextRun.disable(userId);
  await nextRun.saveDownloads(driver, [], next, none);
  expect(await nextRun.grant(driver)).toEqual(next);
});

test("a trip that the server no longer lists goes, unless the driver has work on it", async () => {
  const { store, gather } = await openStore();
  const [reported, inHand, takenBack] = [downloaded(1), downloaded(2), downloaded(3)];
  await gather([reported, inHand, takenBack], [queued(deliveryClaim(reported), reported, "uploaded")]);
  await store.saveDownloads(driver, [downloaded(4)], stored, none);
  expect(await store.downloads(driver)).toEqual([downloaded(4), reported]);

  // A report may have been begun before its trip was taken back: its download returns with the checkpoint.
  await store.drafts.write(null, checkpointOf(inHand), grant, () => 0, none);
  expect(await store.downloads(driver)).toEqual([downloaded(4), reported, inHand]);
  await store.saveDownloads(driver, [downloaded(5)], stored, none);
  expect(await store.downloads(driver)).toEqual([downloaded(5), reported, inHand]);
});

test("what has become of a trip stays until its driver has seen it, and no trip that they reported", async () => {
  const { store } = await openStore();
  const [reported, cancelled, open] = [downloaded(1), downloaded(2), downloaded(3)];
  const givenAgain = downloaded(4, cancelled.tripId, 2);
  const again = downloaded(5, open.tripId);
  const fate = { tripId: cancelled.tripId, since: "cancelled" } as const;
  for (const listed of [[cancelled], [reported, givenAgain], [open]])
    await store.saveDownloads(driver, listed, stored, none);
  await store.noteTrips(driver, { gone: [{ tripId: reported.tripId, since: null }, fate] }, none);
  await store.saveDownloads(driver, [again], stored, none);
  const known = { listed: [again.receiptId], seen: [cancelled, givenAgain], gone: [fate] };
  expect(await store.knownTrips(driver)).toMatchObject(known);
});

test("a trip that stays as it is fills no phone, however often it is read", async () => {
  const { store, gather } = await openStore();
  const [first, inHand] = [downloaded(1, "trip-a"), downloaded(2, "trip-a")];
  await gather([first, inHand]);
  await store.saveDownloads(driver, [downloaded(3, "trip-a")], stored, none);
  await store.drafts.write(null, checkpointOf(inHand), grant, () => 0, none);
  const changed = downloaded(4, "trip-a", 2);
  await store.saveDownloads(driver, [changed], stored, none);
  expect(await store.downloads(driver)).toEqual([changed, downloaded(3, "trip-a"), inHand]);
});

test("above 1,000 downloads, the oldest go that a newer one replaced, but never a draft's own", async () => {
  const { store, gather } = await openStore();
  await store.saveDownloads(driver, [], stored, none);
  const single = downloaded(1);
  const inHand = downloaded(2, "trip-a");
  const trips = Array.from({ length: 1999 }, (_, n) => downloaded(n + 3, n % 2 ? "trip-a" : "trip-b", n + 2));
  await gather([single, inHand, ...trips], [queued(deliveryClaim(single), single)]);
  await store.drafts.write(null, checkpointOf(inHand), grant, () => 0, none);
  await expect(store.downloads(driver)).rejects.toThrow("unavailable");

  const listed = [downloaded(3001, "trip-a"), downloaded(3002, "trip-b")];
  await store.saveDownloads(driver, listed, stored, none);
  const kept = await store.downloads(driver);
  expect(kept).toEqual([...listed.toReversed(), ...trips.slice(-996).toReversed(), inHand, single]);
});
