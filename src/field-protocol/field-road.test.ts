import { expect, test } from "vitest";
import {
  createMemoryFieldServer,
  createMemoryQueue,
  deliveryClaim,
  digest,
  driverLease,
  expenseClaim,
  fieldState,
  grant,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
  type MemoryQueue,
} from "../../test-support/records/field";
import { at, COMPANY, driver, office, owner } from "../../test-support/records/money";
import type { SendMode } from "./checks";
import type { FieldWire } from "./claim";
import { FieldError } from "./field-error";
import type { FieldIntake } from "./intake";
import { createFieldQueue } from "./queue";
import { createFieldSynchronizer, type FieldTransport } from "./synchronizer";

const now = () => Date.parse(at(60));

/** A driver's phone and the company's server, with one trip assigned and downloaded. */
async function road() {
  const server = createMemoryFieldServer(fieldState(), [driver, office, owner]);
  const intake = memoryIntake(server);
  const rows = createMemoryQueue();
  const queue = createFieldQueue(rows, digest, async () => {}, now);
  const [download] = await intake.download(COMPANY, driver.userId);
  const capture = (claim: ReturnType<typeof deliveryClaim>) =>
    queue.capture(grant, download!, claim, () => grant);
  return { server, intake, rows, queue, download: download!, capture };
}

function lineTo(intake: FieldIntake): FieldTransport {
  return { send: (wire, token, mode) => intake.intake(COMPANY, token, wire, mode) };
}

function synchronizer(rows: MemoryQueue, transport: FieldTransport) {
  return createFieldSynchronizer(grant, rows, transport, digest, () => driverLease, now);
}

test("a delivery travels from the download to its approval, and back to the phone", async () => {
  const { server, intake, rows, queue, download, capture } = await road();
  const saved = await capture(deliveryClaim(download));
  expect(saved).toMatchObject({ transfer: "saved", attempts: 0, version: 1 });
  expect(await capture(deliveryClaim(download))).toBe(saved);

  await expect(synchronizer(rows, lineTo(intake)).sync()).resolves.toEqual({ processed: 1, busy: false });
  expect(rows.records[0]).toMatchObject({
    transfer: "uploaded",
    attempts: 1,
    receipt: { review: "needs_review" },
  });
  expect(server.state.trips[0]?.state).toBe("reported");

  await expect(intake.review(office.userId, reviewOf(), "post")).rejects.toThrow("forbidden");
  const proof = await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id);
  await expect(intake.review(office.userId, reviewOf(), "post")).rejects.toThrow("forbidden");
  await proof.loaded();
  const approved = await intake.review(office.userId, reviewOf(), "post");
  expect(approved).toMatchObject({ status: "reviewed", receipt: { reviewVersion: 2 } });
  expect(await intake.review(office.userId, reviewOf(), "result")).toEqual(approved);
  expect(server.state.trips[0]?.state).toBe("confirmed");

  await synchronizer(rows, lineTo(intake)).sync();
  const [shown] = await queue.list(grant, () => grant);
  expect(shown).toMatchObject({ transfer: "uploaded", receipt: { review: "approved", reviewVersion: 2 } });
});

test("the server answers a repeat with what it holds, and refuses what contradicts it", async () => {
  const { server, intake, download, capture } = await road();
  const { wire } = await capture(deliveryClaim(download));
  const post = (body: unknown, token = driver.userId, mode: SendMode = "post") =>
    intake.intake(COMPANY, token, body, mode);
  expect(await post(wire, driver.userId, "result")).toEqual({ status: "not_found" });
  const received = await post(wire);
  const { revision } = server.state;
  expect(await post(wire)).toEqual(received);
  expect(server.state.revision).toBe(revision);

  const refusals: [string, unknown, string][] = [
    [
      "other bytes under the same request",
      sealed(deliveryClaim(download, 1, { capturedAt: at(9) })),
      "conflict",
    ],
    [
      "the same report under another request",
      sealed(deliveryClaim(download, 1, { requestId: "request-9" })),
      "conflict",
    ],
    ["a second delivery of this assignment", sealed(deliveryClaim(download, 2)), "conflict"],
    ["a broken seal", { ...wire, sha256: "0".repeat(64) }, "conflict"],
    [
      "another download's content",
      sealed(deliveryClaim(download, 3, { snapshotHash: "0".repeat(64) })),
      "conflict",
    ],
    ["a download that nobody had", sealed(deliveryClaim(download, 4, { downloadId: "none" })), "conflict"],
    ["money that the book would never take", sealed(expenseClaim(download, 5, "2028-01-01")), "invalid"],
    ["a later protocol", { ...wire, protocol: 2 }, "unsupported"],
    ["an unknown mode's body", { ...wire, extra: 1 }, "invalid"],
  ];
  for (const [name, body, reason] of refusals) {
    await expect(post(body), name).rejects.toThrow(reason);
  }
  expect(server.state.claims).toHaveLength(1);
});

test("a report for a trip that was given to somebody else is kept, and leaves the trip alone", async () => {
  const { server, intake, download, capture } = await road();
  server.state = { ...server.state, assignments: [{ tripId: download.tripId, version: 2 }] };
  const { wire } = await capture(deliveryClaim(download));
  const reply = await intake.intake(COMPANY, driver.userId, wire, "post");
  expect(reply).toMatchObject({ receipt: { review: "assignment_changed" } });
  expect(server.state.trips[0]?.state).toBe("assigned");
  await expect(intake.review(owner.userId, reviewOf(), "post")).rejects.toThrow("conflict");
});

test("an uncertain report is asked about before it is posted again, and a refused one is set aside", async () => {
  const { intake, rows, download, capture } = await road();
  await capture(deliveryClaim(download));
  const asked: string[] = [];
  const states: unknown[] = [];
  let answer = async (_wire: FieldWire, _token: string, _mode: SendMode): Promise<unknown> => {
    throw new FieldError("unavailable");
  };
  const transport: FieldTransport = {
    send(wire, token, mode) {
      asked.push(mode);
      states.push(rows.records.map(({ transfer, attempts }) => `${transfer} ${attempts}`).join());
      return answer(wire, token, mode);
    },
  };
  const sync = () => synchronizer(rows, transport).sync();

  await expect(sync()).rejects.toThrow("unavailable");
  answer = (wire, token, mode) => intake.intake(COMPANY, token, wire, mode);
  await sync();
  expect(asked).toEqual(["post", "result", "post"]);
  expect(states).toEqual(["uncertain 1", "uncertain 1", "uncertain 2"]);

  answer = async () => ({ status: "not_found" });
  await expect(sync()).rejects.toThrow("unavailable");
  expect(rows.records[0]?.transfer).toBe("uploaded");
  answer = async () => {
    throw new FieldError("conflict");
  };
  await expect(sync()).resolves.toEqual({ processed: 1, busy: false });
  expect(rows.records[0]).toMatchObject({
    transfer: "blocked",
    blockedReason: "conflict",
    receipt: { reviewVersion: 1 },
  });
  await expect(sync()).resolves.toEqual({ processed: 0, busy: false });
});

test("a drain reads the queue once, and sends ten", async () => {
  const { rows, download, capture } = await road();
  for (let n = 1; n <= 12; n += 1) await capture(expenseClaim(download, n));
  rows.reads = 0;
  const sent: string[] = [];
  const transport: FieldTransport = {
    async send(wire, _token, mode) {
      sent.push(`${mode} ${(JSON.parse(wire.bytes) as { requestId: string }).requestId}`);
      throw new FieldError("invalid");
    },
  };
  await expect(synchronizer(rows, transport).sync()).resolves.toEqual({ processed: 10, busy: false });
  expect([rows.reads, sent.length]).toEqual([1, 10]);
  await expect(synchronizer(rows, transport).sync(21)).rejects.toThrow("invalid");
});

test("a lost lease or grant stops the work before anything more is stored", async () => {
  const { intake, rows, download, queue, capture } = await road();
  await capture(deliveryClaim(download));
  let lease: typeof driverLease | null = driverLease;
  const line = lineTo(intake);
  const transport: FieldTransport = {
    async send(wire, token, mode) {
      const reply = await line.send(wire, token, mode);
      lease = { ...driverLease };
      return reply;
    },
  };
  const drain = createFieldSynchronizer(grant, rows, transport, digest, () => lease, now).sync();
  await expect(drain).rejects.toThrow("forbidden");
  expect(rows.records[0]).toMatchObject({ transfer: "uncertain", attempts: 1 });

  const captureUnder = (getGrant: () => typeof grant) =>
    queue.capture(grant, download, expenseClaim(download, 2), getGrant);
  await expect(captureUnder(() => ({ ...grant, expiresAt: now() }))).rejects.toThrow("forbidden");
  await expect(captureUnder(() => ({ ...grant }))).rejects.toThrow("forbidden");
  const stale = deliveryClaim(download, 2, { snapshotHash: "0".repeat(64) });
  await expect(capture(stale)).rejects.toThrow("conflict");
  expect(rows.records).toHaveLength(1);
});
