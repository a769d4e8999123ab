import { expect, test } from "vitest";
import { createClock } from "../../../test-support/clock";
import { uploadInsistently } from "./insistent-upload";

/** In bytes in each millisecond. */
const FAST = 40;

test.each<[string, speedAt: (second: number) => number, minutes: number, sends: number]>([
  ["the line serves, and the photo isn't there", () => FAST, 1.25, 2],
  ["it may still move over a thin line", () => 0.5, 15, 1],
  ["the line serves for a moment now and then", (second) => (second % 300 < 30 ? FAST : 0.5), 15, 1],
  ["a day without signal", () => 0, 24 * 60, 1],
  // Each costs the driver's data, and they grow ever rarer.
  ["a storage that answers all but photos, for a day", () => FAST, 24 * 60, 13],
])("when a photo is sent again: %s", async (_case, speedAt, minutes, sends) => {
  const clock = createClock();
  const begins = clock.now();
  const stops: AbortController[] = [];
  void uploadInsistently({
    bytes: 1_000_000,
    lookEveryMs: 30_000,
    clock,
    send: (stop) => new Promise(() => void stops.push(stop)),
    async look(questionBytes) {
      const speed = speedAt((clock.now() - begins) / 1000);
      if (speed === 0) throw new Error("No signal");
      return { isThere: false, tookMs: questionBytes / speed };
    },
  });
  for (let second = 0; second < minutes * 60; second += 10) {
    clock.advance(10_000);
    for (let turn = 0; turn < 8; turn += 1) await Promise.resolve();
  }
  expect(stops.length).toBe(sends);
});
