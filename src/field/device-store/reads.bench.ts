/*
 * Measures how long the driver's records take to read from a phone that already holds many of
 * them. One phone is filled with equally many downloads and uploaded reports, then read either by
 * a newly opened phone on the same storage or again by a phone that has read before. Filling and
 * opening happen outside the function that each generator hands over.
 */
import { again, type Benchmark } from "../../../test-support/benchmark";
import { downloaded, openFieldPhone } from "../../../test-support/phone/field-phone";
import { deliveryClaim, digest, grant, queued } from "../../../test-support/records/field";
import { driver } from "../../../test-support/records/money";
import { createFieldQueue } from "../../field-protocol/queue";

/** What the driver's workspace reads whenever it opens or something changed. */
async function readAll({ store }: ReturnType<typeof openFieldPhone>) {
  await store.downloads(driver);
  await createFieldQueue(
    store.queue,
    digest,
    async () => {},
    () => 0,
  ).list(grant, () => grant);
  await store.drafts.read(driver);
}

async function fullPhone(count: number) {
  const phone = openFieldPhone();
  await phone.store.initialize();
  const downloads = Array.from({ length: count }, (_, n) => downloaded(n + 1));
  // Each download gets one report with the same number, so 100 downloads come with 100 reports.
  const reports = downloads.map((download, n) =>
    queued(deliveryClaim(download, n + 1), download, "uploaded"),
  );
  await phone.gather(downloads, reports);
  return phone;
}

async function* firstReads(count: number) {
  const { storage } = await fullPhone(count);
  for (;;) {
    // A new phone on the old storage starts without what an earlier one held in memory. Without
    // it, every run after the first would count as a later read.
    const nextRun = openFieldPhone(storage);
    await nextRun.open();
    yield () => readAll(nextRun);
  }
}

async function* laterReads(count: number) {
  const phone = await fullPhone(count);
  // This read is not part of the measured function; it leaves the phone as it is after its first
  // read.
  await readAll(phone);
  yield* again(() => readAll(phone));
}

export const benchmarks: Benchmark[] = [
  {
    work: "The driver's records, read for the first time since the app started",
    mustHold: "linear: ten times as many reports and downloads",
    runs: { "100 of each": () => firstReads(100), "1,000 of each": () => firstReads(1000) },
  },
  {
    work: "The driver's records, read again",
    mustHold: "linear, and far below the first time",
    runs: { "100 of each": () => laterReads(100), "1,000 of each": () => laterReads(1000) },
  },
];
