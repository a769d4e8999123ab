import { expect, test } from "vitest";
import { downloaded, openFieldPhone } from "../../../test-support/phone/field-phone";
import {
  deliveryClaim,
  digest,
  expenseClaim,
  grant,
  queued,
  receiptOf,
} from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import type { FieldClaim } from "../../field-protocol/claim";
import type { FieldQueueRecord } from "../../field-protocol/queue";
import { seal } from "../../field-protocol/sealed-row";
import { newFieldDraft } from "../draft";
import { checkpointDraft } from "../draft-checkpoint";

const none = () => {};
const refuse = () => {
  throw new Error("another driver");
};
const sourceIds = (reports: readonly FieldQueueRecord[]) =>
  reports.map(({ wire }) => (JSON.parse(wire.bytes) as FieldClaim).sourceId);

const first = queued(deliveryClaim(downloaded(1), 1), downloaded(1));
const uploaded: FieldQueueRecord = {
  ...first,
  transfer: "uploaded",
  receipt: receiptOf(first.wire),
  version: 2,
};

test("reports are kept in their order, each once, and outlive the run", async () => {
  const { storage, store } = openFieldPhone();
  await store.initialize();
  const second = queued(expenseClaim(downloaded(1), 2), downloaded(1));
  await store.queue.insert(first, none);
  await store.queue.insert(second, none);
  for (const twin of [{ requestId: "request-1" }, { sourceId: "report-1" }]) {
    const record = queued(deliveryClaim(downloaded(1), 3, twin), downloaded(1));
    await expect(store.queue.insert(record, none)).rejects.toThrow("conflict");
  }
  await expect(
    store.queue.insert(queued(expenseClaim(downloaded(1), 4), downloaded(1)), refuse),
  ).rejects.toThrow("another driver");

  const nextRun = openFieldPhone(await storage.afterKill()).store;
  expect(await nextRun.queue.list(driver)).toEqual([first, second]);
  expect(await nextRun.queue.list({ ...driver, companyId: "south" })).toEqual([]);
});

test("a report changes only from what its writer saw, and stays the same report", async () => {
  const { store } = openFieldPhone();
  await store.initialize();
  await store.queue.insert(first, none);
  const uncertain: FieldQueueRecord = { ...first, transfer: "uncertain", attempts: 1, version: 2 };
  await expect(store.queue.update(first, uncertain, refuse)).rejects.toThrow("another driver");
  const race = [uploaded, uncertain].map((next) => store.queue.update(first, next, none));
  expect(await Promise.all(race)).toEqual([true, false]);
  expect(await store.queue.update({ ...uploaded, attempts: 9 }, { ...uploaded, version: 3 }, none)).toBe(
    false,
  );

  const { wire } = queued(deliveryClaim(downloaded(1), 2), downloaded(1));
  for (const next of [{ version: 4 }, { version: 3, wire }, { version: 3, download: downloaded(2) }]) {
    await expect(store.queue.update(uploaded, { ...uploaded, ...next }, none)).rejects.toThrow("conflict");
  }
  expect(await store.queue.list(driver)).toEqual([uploaded]);
});

test("above 900 reports, those that have arrived make room, the oldest first", async () => {
  const forgotten: unknown[] = [];
  const { store, gather, transaction } = openFieldPhone(undefined, async (owner, reportId, photos) => {
    expect(sourceIds(await store.queue.list(owner))).not.toContain(reportId);
    forgotten.push([reportId, photos.length]);
    throw new Error("A photo that can't be deleted keeps no report from being saved");
  });
  await store.initialize();
  await store.saveDownloads(driver, [], { ...grant, enabled: true }, none);
  const settled = [downloaded(1, "trip-1"), downloaded(2, "trip-1")];
  const assignedAnew = downloaded(3, "trip-1", 2);
  const open = downloaded(4, "trip-open");
  const inHand = downloaded(5, "trip-in-hand");
  const others = downloaded(6, "trip-others");
  await gather(
    [...settled, assignedAnew, open, inHand, others],
    [
      queued(deliveryClaim(inHand, 1), inHand, "uploaded"),
      queued(deliveryClaim(others, 2), others, "blocked"),
      queued(expenseClaim(others, 3), others, "uncertain"),
      queued(expenseClaim(others, 4), others, "uploaded"),
      queued(deliveryClaim(settled[0]!, 5), settled[0]!, "uploaded"),
      queued(expenseClaim(open, 6), open, "uploaded"),
      ...Array.from({ length: 894 }, (_, n) => queued(expenseClaim(others, n + 7), others, "uploaded")),
    ],
  );
  const draft = newFieldDraft(grant, inHand, "expense", () => "toll", grant.expiresAt - 1, "lease-1");
  await store.drafts.write(null, checkpointDraft(draft, "photo-1", 1, "pending"), grant, () => 0, none);
  const [ofLaterVersion] = (await store.queue.list(driver)).slice(3);
  const { payload, sha256 } = await seal({ ...ofLaterVersion, download: { ...others, protocol: 3 } }, digest);
  await transaction((connection) =>
    connection.execute("UPDATE field_queue SET payload = ?, sha256 = ? WHERE source_id = 'report-4'", [
      payload,
      sha256,
    ]),
  );

  const save = (n: number, check = none) =>
    store.queue.insert(queued(expenseClaim(others, n), others), check);
  await expect(save(901, refuse)).rejects.toThrow("another driver");
  expect(await store.queue.list(driver)).toHaveLength(900);
  expect(forgotten).toEqual([]);
  for (const n of [901, 902, 903]) await save(n);

  const kept = sourceIds(await store.queue.list(driver));
  expect(kept).toHaveLength(900);
  expect(kept.slice(0, 5)).toEqual(["report-1", "report-2", "report-3", "report-4", "report-8"]);
  expect(kept.at(-1)).toBe("report-903");
  expect(forgotten).toEqual([
    ["report-5", 1],
    ["report-6", 1],
    ["report-7", 1],
  ]);
  // The downloads of delivered trips are gone, or the trips would be offered again. Trips that may still have
  // to be delivered stay.
  expect(await store.downloads(driver)).toEqual([others, inHand, open, assignedAnew]);
});

test("reports that the server does not have are never given up", async () => {
  const { store, gather } = openFieldPhone();
  await store.initialize();
  const unsent = Array.from({ length: 900 }, (_, n) =>
    queued(expenseClaim(downloaded(1), n + 1), downloaded(1)),
  );
  await gather([], unsent);
  const last = queued(expenseClaim(downloaded(1), 901), downloaded(1));
  await store.queue.insert(last, none);
  expect(await store.queue.list(driver)).toEqual([...unsent, last]);
});
