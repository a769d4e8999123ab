import { execFileSync } from "node:child_process";
import type { Benchmark } from "../test-support/benchmark";
import { AS_A_PHONE, firstCodeBytes, launchBrowser, serveBuild } from "../test-support/browser/browser-build";

const BUILD = "dist/bench";

execFileSync("node_modules/.bin/expo", ["export", "--platform", "web", "--output-dir", BUILD], {
  env: { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1" },
});
const kilobytes = Math.round(firstCodeBytes(BUILD) / 1000);

async function* openings() {
  const [browser, site] = await Promise.all([launchBrowser(), serveBuild(BUILD)]);
  const page = await (await browser.newContext(AS_A_PHONE)).newPage();
  try {
    for (;;)
      yield async () => {
        await page.goto(site.address);
        await page.getByRole("heading", { name: "Today", exact: true }).waitFor();
      };
  } finally {
    await browser.close();
    site.close();
  }
}

export const benchmarks: Benchmark[] = [
  {
    work: `The browser's first screen, out of ${kilobytes} kB of code gzipped`,
    mustHold: "under 500 ms, out of under 600 kB",
    runs: { "opened again": openings },
  },
];
