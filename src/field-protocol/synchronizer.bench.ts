import type { Benchmark } from "../../test-support/benchmark";
import {
  createMemoryFieldServer,
  createMemoryQueue,
  digest,
  driverLease,
  expenseClaim,
  fieldState,
  grant,
  memoryIntake,
} from "../../test-support/records/field";
import { at, COMPANY, driver } from "../../test-support/records/money";
import { createFieldQueue } from "./queue";
import type { IntakeReply } from "./receipt";
import { createFieldSynchronizer, type FieldTransport } from "./synchronizer";

const now = () => Date.parse(at(60));
const NEW_REPORTS = 10;

/**
 * Sends ten new reports from a queue whose others have arrived. The server's answers are ready, so only the
 * phone's work is measured.
 */
async function* drains(queued: number) {
  const intake = memoryIntake(createMemoryFieldServer(fieldState(), [driver]));
  const [download] = await intake.download(COMPANY, driver.userId);
  const rows = createMemoryQueue();
  const queue = createFieldQueue(rows, digest, async () => {}, now);
  const replies = new Map<string, IntakeReply>();
  const transport: FieldTransport = { send: async ({ sha256 }) => replies.get(sha256) };
  const drain = () => createFieldSynchronizer(grant, rows, transport, digest, () => driverLease, now).sync();

  for (let n = 1; n <= queued; n += 1) {
    const { wire } = await queue.capture(grant, download!, expenseClaim(download!, n), () => grant);
    replies.set(wire.sha256, await intake.intake(COMPANY, driver.userId, wire, "post"));
    if (n % NEW_REPORTS === 0 && n < queued) await drain();
  }
  const { records } = rows;
  for (;;) {
    rows.records = [...records];
    yield drain;
  }
}

export const benchmarks: Benchmark[] = [
  {
    work: "A drain that sends ten reports",
    mustHold: "flat, but for one reading of the queue",
    runs: { "10 in the queue": () => drains(10), "1,000 in the queue": () => drains(1000) },
  },
];
