import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import {
  createMemoryQueue,
  deliveryClaim,
  digest,
  driverLease,
  expenseClaim,
  grant,
  queued,
  receiptOf,
} from "../../test-support/records/field";
import { at, driver } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import type { FieldClaim, FieldWire } from "./claim";
import { downloadFromTrip } from "./download";
import { FieldError } from "./field-error";
import { createFieldQueue, QueueFull, type FieldQueueRecord } from "./queue";
import type { FieldReceipt } from "./receipt";
import { createFieldSynchronizer, UnreadableEvidence, type FieldTransport } from "./synchronizer";

const now = () => Date.parse(at(60));
const download = downloadFromTrip(assignedTrip(), driver, "receipt-1", at(1), 1, null);

const savedRecord = (claim: FieldClaim, changes: Partial<FieldQueueRecord> = {}) => ({
  ...queued(claim, download),
  ...changes,
});
const saved = savedRecord(deliveryClaim(download));
const receipt = receiptOf(saved.wire);
const uncertain: FieldQueueRecord = { ...saved, transfer: "uncertain", attempts: 1, version: 2 };
const uploaded: FieldQueueRecord = { ...uncertain, transfer: "uploaded", receipt, version: 3 };
const received = (changes: Partial<FieldReceipt> = {}) => ({
  status: "received",
  receipt: { ...receipt, ...changes },
});
const unknown = { status: "not_found" };

function synchronizer(records: FieldQueueRecord[], send: FieldTransport["send"]) {
  return createFieldSynchronizer(grant, createMemoryQueue(records), { send }, digest, () => driverLease, now);
}

test.each<[string, FieldQueueRecord, unknown, string | null, Partial<FieldQueueRecord>]>([
  ["a report that had arrived", uncertain, received(), null, { transfer: "uploaded", receipt, version: 3 }],
  [
    "a report that the office approved",
    uploaded,
    received({ review: "approved", reviewVersion: 3 }),
    null,
    { receipt: { ...receipt, review: "approved", reviewVersion: 3 }, version: 4 },
  ],
  ["an uploaded report that still waits for the office", uploaded, received(), null, { version: 4 }],
  ["an uploaded report that the server does not know", uploaded, unknown, "unavailable", {}],
  ["a post that the server does not know", saved, unknown, "unavailable", uncertain],
  ["a post answered for another", saved, received({ requestId: "other" }), "unavailable", uncertain],
  ["a post answered with a text", saved, "received", "unavailable", uncertain],
  ["a post answered with another status", saved, { status: "accepted" }, "unavailable", uncertain],
  [
    "a post answered with too much",
    saved,
    { ...received(), at: at(3) },
    null,
    { ...uncertain, transfer: "blocked", blockedReason: "invalid", version: 3 },
  ],
  [
    "a report unknown, but with a receipt",
    uncertain,
    { ...received(), ...unknown },
    null,
    { transfer: "blocked", blockedReason: "invalid", version: 3 },
  ],
  [
    "a report that arrived at another time",
    uploaded,
    received({ receivedAt: at(3) }),
    null,
    { transfer: "blocked", blockedReason: "conflict", version: 4 },
  ],
  [
    "a report whose approval was taken back",
    uploaded,
    received({ reviewVersion: 1 }),
    null,
    { transfer: "blocked", blockedReason: "conflict", version: 4 },
  ],
])("a drain settles %s", async (_name, record, reply, refusal, changes) => {
  const records = [record];
  const drain = synchronizer(records, async () => reply).sync();
  if (refusal === null) await expect(drain).resolves.toEqual({ processed: 1, busy: false });
  else await expect(drain).rejects.toThrow(refusal);
  expect(records).toEqual([{ ...record, ...changes }]);
});

test("what may have been sent is settled first, then what is new, each from its oldest version", async () => {
  const queuedExpense = (n: number, transfer: FieldQueueRecord["transfer"], version: number) => ({
    ...queued(expenseClaim(download, n), download, transfer),
    version,
  });
  const records = [
    queuedExpense(1, "uploaded", 1),
    queuedExpense(2, "saved", 3),
    queuedExpense(3, "saved", 2),
    queuedExpense(4, "uncertain", 9),
    queuedExpense(5, "uncertain", 8),
  ];
  const asked: string[] = [];
  const drain = synchronizer(records, async (wire, _token, mode) => {
    const reply = { status: "received", receipt: receiptOf(wire) };
    asked.push(`${mode} ${reply.receipt.requestId}`);
    return reply;
  }).sync();
  await expect(drain).resolves.toEqual({ processed: 5, busy: false });
  expect(asked).toEqual([
    "result request-5",
    "result request-4",
    "post request-3",
    "post request-2",
    "result request-1",
  ]);
});

test("sent reports are asked about side by side, and what was posted twice in vain lets new ones go first", async () => {
  const record = (n: number, transfer: FieldQueueRecord["transfer"], attempts = 1) => ({
    ...queued(expenseClaim(download, n), download, transfer),
    attempts,
  });
  const records = [
    record(1, "uncertain", 2),
    record(2, "uploaded"),
    record(3, "uploaded"),
    record(4, "saved"),
  ];
  const asked: string[] = [];
  const answered = deferred();
  const drain = synchronizer(records, async (wire, _token, mode) => {
    const reply = { status: "received", receipt: receiptOf(wire) };
    asked.push(`${mode} ${reply.receipt.requestId}`);
    if (["request-2", "request-3"].includes(reply.receipt.requestId)) await answered.promise;
    return reply;
  }).sync();
  await expect
    .poll(() => asked)
    .toEqual(["post request-4", "result request-1", "result request-2", "result request-3"]);
  answered.resolve();
  await expect(drain).resolves.toEqual({ processed: 4, busy: false });
  expect(records.map(({ transfer }) => transfer)).toEqual(["uploaded", "uploaded", "uploaded", "uploaded"]);
});

test("reports whose photos can't be read wait alone, and a lost network ends the drain", async () => {
  const records = [1, 2, 3, 4].map((n) => savedRecord(expenseClaim(download, n)));
  let isOnline = true;
  const send: FieldTransport["send"] = async (wire, _token, mode) => {
    const reply = { status: "received", receipt: receiptOf(wire) };
    if (mode === "result") return unknown;
    if (["request-1", "request-2"].includes(reply.receipt.requestId)) throw new UnreadableEvidence();
    if (!isOnline) throw new FieldError("unavailable");
    return reply;
  };
  const rows = createMemoryQueue(records);
  const sync = () => createFieldSynchronizer(grant, rows, { send }, digest, () => driverLease, now).sync(1);
  const transfers = () => rows.records.map(({ transfer, attempts }) => `${transfer} ${attempts}`);

  await expect(sync()).rejects.toThrow(UnreadableEvidence);
  expect(transfers()).toEqual(["uncertain 1", "uncertain 1", "uploaded 1", "saved 0"]);
  isOnline = false;
  await expect(sync()).rejects.toStrictEqual(new FieldError("unavailable"));
  expect(transfers()).toEqual(["uncertain 2", "uncertain 2", "uploaded 1", "uncertain 1"]);
});

test("a report that a restored server has lost keeps no other from its approval, and hides no photo's failure", async () => {
  const records = [1, 2, 3].map((n) => savedRecord(expenseClaim(download, n)));
  for (const record of records.slice(0, 2)) {
    Object.assign(record, { transfer: "uploaded", receipt: receiptOf(record.wire) });
  }
  const rows = createMemoryQueue(records);
  const send: FieldTransport["send"] = async (wire, _token, mode) => {
    const held = receiptOf(wire);
    if (mode === "post") throw new UnreadableEvidence();
    if (held.requestId === "request-1") return unknown;
    return { status: "received", receipt: { ...held, review: "approved", reviewVersion: 2 } };
  };
  const drain = createFieldSynchronizer(grant, rows, { send }, digest, () => driverLease, now).sync();
  await expect(drain).rejects.toThrow(UnreadableEvidence);
  expect(rows.records.map((row) => row.receipt?.review)).toEqual(["needs_review", "approved", undefined]);
});

test("a delivery's approval is seen, however many other reports have arrived since", async () => {
  const others = Array.from({ length: 10 }, (_, n) => {
    const record = savedRecord(expenseClaim(download, n + 1));
    return { ...record, transfer: "uploaded" as const, receipt: receiptOf(record.wire) };
  });
  const records = [...others, { ...uploaded, version: 40 }];
  const approved = { ...receipt, review: "approved" as const, reviewVersion: 2 };
  const drain = synchronizer(records, async (wire) => ({
    status: "received",
    receipt: wire.sha256 === receipt.sha256 ? approved : receiptOf(wire),
  })).sync();
  await expect(drain).resolves.toEqual({ processed: 10, busy: false });
  expect(records.at(-1)!.receipt).toEqual(approved);
});

test("a whole day of lost reports leaves the others their places in a drain", async () => {
  const records = Array.from({ length: 13 }, (_, n) => {
    const record = savedRecord(expenseClaim(download, n + 1));
    return { ...record, transfer: "uploaded" as const, receipt: receiptOf(record.wire) };
  });
  const approved = { ...records.at(-1)!.receipt, review: "approved" as const, reviewVersion: 2 };
  const rows = createMemoryQueue(records);
  const send: FieldTransport["send"] = async ({ sha256 }) =>
    sha256 === approved.sha256 ? { status: "received", receipt: approved } : unknown;
  const drain = createFieldSynchronizer(grant, rows, { send }, digest, () => driverLease, now).sync();
  await expect(drain).rejects.toThrow("unavailable");
  expect(rows.records.at(-1)!.receipt).toEqual(approved);
});

test("a record that another writer changed meanwhile stays as they left it", async () => {
  const records = [saved];
  const theirs = { ...uncertain, version: 7 };
  const drain = synchronizer(records, async () => {
    records[0] = theirs;
    return received();
  }).sync();
  await expect(drain).rejects.toThrow("conflict");
  expect(records).toEqual([theirs]);
});

test("one drain runs at a time, and none after the end", async () => {
  const reply = deferred<unknown>();
  const records = [saved];
  const running = synchronizer(records, () => reply.promise);
  const drain = running.sync();
  await expect(running.sync()).resolves.toEqual({ processed: 0, busy: true });
  running.dispose();
  reply.resolve(received());
  await expect(drain).rejects.toThrow("forbidden");
  await expect(running.sync()).resolves.toEqual({ processed: 0, busy: false });
  expect(records).toEqual([uncertain]);
});

const list = (records: readonly FieldQueueRecord[], held = grant) => {
  const rows = { ...createMemoryQueue(), list: async () => records };
  return createFieldQueue(rows, digest, async () => {}, now).list(grant, () => held);
};

test("only the driver's own lease sends reports, and only their own grant shows them", async () => {
  const notTheirs = [{ companyId: "south" }, { userId: "driver-2" }, { leaseId: "" }, { expiresAt: now() }];
  const offline = [{ online: false }, { active: false }, { role: "office" }, { aal: "aal0" }, { token: "" }];
  for (const changes of [...notTheirs, ...offline]) {
    const lease = { ...driverLease, ...changes } as typeof driverLease;
    const send = async () => received();
    const drain = createFieldSynchronizer(
      grant,
      createMemoryQueue([saved]),
      { send },
      digest,
      () => lease,
      now,
    );
    await expect(drain.sync(), JSON.stringify(changes)).rejects.toThrow("forbidden");
  }
  for (const changes of [...notTheirs, { unlocked: false }, { id: "" }]) {
    await expect(list([saved], { ...grant, ...changes }), JSON.stringify(changes)).rejects.toThrow(
      "forbidden",
    );
  }
});

test("1,000 unsent reports refuse the next before it is saved, and are shown and sent all the same", async () => {
  const unsent = Array.from({ length: 1000 }, (_, n) => savedRecord(expenseClaim(download, n + 1)));
  const rows = createMemoryQueue([uploaded, ...unsent]);
  const queue = createFieldQueue(rows, digest, async () => {}, now);
  const capture = (n: number) => queue.capture(grant, download, expenseClaim(download, n), () => grant);
  await expect(capture(1001)).rejects.toThrow(QueueFull);
  expect(await capture(1000)).toBe(unsent[999]);
  expect(await queue.list(grant, () => grant)).toHaveLength(1001);

  const send = async (wire: FieldWire) => ({ status: "received", receipt: receiptOf(wire) });
  await createFieldSynchronizer(grant, rows, { send }, digest, () => driverLease, now).sync(1);
  expect(await capture(1001)).toMatchObject({ transfer: "saved" });
});

test("a report of a later version of the app is shown as blocked, and left to that version", async () => {
  const later = savedRecord({ ...deliveryClaim(download), protocol: 2 as 1 });
  expect(await list([later, saved])).toEqual([
    { ...later, transfer: "blocked", blockedReason: "unsupported" },
    saved,
  ]);
  const records = [later];
  const drain = synchronizer(records, async () => received()).sync();
  await expect(drain).resolves.toEqual({ processed: 0, busy: false });
  expect(records).toEqual([later]);
});

test.each<[string, readonly FieldQueueRecord[]]>([
  ["of another driver", [{ ...saved, userId: "driver-2" }]],
  ["of another company", [{ ...saved, companyId: "south" }]],
  ["in no known state", [{ ...saved, transfer: "lost" as "saved" }]],
  ["before the first version", [{ ...saved, version: 0 }]],
  ["sent less than never", [{ ...saved, attempts: -1 }]],
  ["not sent, with a receipt", [{ ...saved, receipt }]],
  ["uploaded, without a receipt", [{ ...uploaded, receipt: null }]],
  ["uploaded, with the receipt of another", [{ ...uploaded, receipt: { ...receipt, sourceId: "other" } }]],
  ["blocked for no reason", [{ ...saved, transfer: "blocked" }]],
])("a report %s is no record of this queue", async (_name, records) => {
  await expect(list(records)).rejects.toThrow("unavailable");
});
