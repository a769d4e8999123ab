import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../test-support/random";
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
} from "../../test-support/records/field";
import { at, COMPANY, driver } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import type { SendMode } from "./checks";
import type { FieldWire } from "./claim";
import { FieldError } from "./field-error";
import type { FieldIntake } from "./intake";
import { createFieldQueue, type FieldQueueRows } from "./queue";
import { createFieldSynchronizer, type FieldTransport } from "./synchronizer";

const now = () => Date.parse(at(60));

/** Loses requests, loses answers, and delivers what it carried once more at any later time. */
function lossyLine(intake: FieldIntake, random: Random): FieldTransport {
  const carried: [FieldWire, string, SendMode][] = [];
  const deliver = ([wire, token, mode]: (typeof carried)[number]) =>
    intake.intake(COMPANY, token, wire, mode);
  return {
    async send(wire, token, mode) {
      if (random.chance(0.2)) throw new FieldError("unavailable");
      carried.push([wire, token, mode]);
      const reply = await deliver([wire, token, mode]);
      if (random.chance(0.3)) await deliver(random.pick(carried));
      if (random.chance(0.3)) throw new FieldError("unavailable");
      return reply;
    },
  };
}

/** Storage of a phone that dies now and then, just before or just after a write. */
function mortal(rows: FieldQueueRows, random: Random): FieldQueueRows {
  const die = () => {
    if (random.chance(0.1)) throw new Error("The app was closed");
  };
  return {
    list: rows.list,
    insert: rows.insert,
    async update(current, next, check) {
      die();
      const replaced = await rows.update(current, next, check);
      die();
      return replaced;
    },
  };
}

test("however the line and the phone fail, each report arrives exactly once, byte for byte", async () => {
  await forSeeds(2000, async (random) => {
    const trips = ["trip-1", "trip-2"].map((id) => assignedTrip({ id }));
    const server = createMemoryFieldServer(fieldState(trips), [driver]);
    const intake = memoryIntake(server);
    const rows = createMemoryQueue();
    const downloads = await intake.download(COMPANY, driver.userId);
    const queue = createFieldQueue(rows, digest, async () => {}, now);
    const sync = (store: FieldQueueRows, transport: FieldTransport) =>
      createFieldSynchronizer(grant, store, transport, digest, () => driverLease, now).sync(
        1 + random.below(5),
      );

    const line = lossyLine(intake, random);
    let captured = 0;
    const count = 1 + random.below(4);
    for (let round = 0; round < 8; round += 1) {
      if (captured < count && random.chance(0.5)) {
        const download = random.pick(downloads);
        captured += 1;
        const isFirst = !rows.records.some((record) => record.download.tripId === download.tripId);
        const claim = isFirst ? deliveryClaim(download, captured) : expenseClaim(download, captured);
        await queue.capture(grant, download, claim, () => grant);
      }
      await sync(mortal(rows, random), line).catch(() => {});
    }
    // At last there is signal, and the phone stays on.
    const isWaiting = () => rows.records.some(({ transfer }) => transfer !== "uploaded");
    for (let drains = 0; drains < count && isWaiting(); drains += 1) {
      await sync(rows, { send: (wire, token, mode) => intake.intake(COMPANY, token, wire, mode) });
    }

    const sent = rows.records.map((record) => record.wire.bytes).sort();
    expect(server.state.claims.map((row) => row.wire.bytes).sort()).toEqual(sent);
    expect(sent).toHaveLength(captured);
    for (const record of rows.records) {
      const row = server.state.claims.find(({ wire }) => wire.sha256 === record.wire.sha256);
      expect(record).toMatchObject({ transfer: "uploaded", receipt: row?.receipt });
    }
  });
});
