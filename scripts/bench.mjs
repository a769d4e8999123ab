// Measures what must stay fast, and prints how the time grows with the size. It is no test: nothing here
// fails on a slow machine. `npm run bench statement` measures only the files with that word in their name.
import { readdirSync } from "node:fs";
import { installPackages } from "./install.mjs";

const LONGEST_MS = 3000;
const FEWEST_RUNS = 5;
const MOST_RUNS = 1000;

installPackages();
const { createViteServer } = await import("vitest/node");
const server = await createViteServer({
  configFile: false,
  logLevel: "error",
  server: { middlewareMode: true, watch: null, ws: false },
});
const word = process.argv[2] ?? "";
const files = ["src", "browser-tests"].flatMap((folder) =>
  readdirSync(folder, { recursive: true, encoding: "utf8" }).map((file) => `/${folder}/${file}`),
);
for (const file of files.filter((name) => name.endsWith(".bench.ts") && name.includes(word))) {
  const { benchmarks } = await server.ssrLoadModule(file);
  for (const { work, mustHold, unit, runs } of benchmarks) {
    console.log(`\n${work} (${mustHold})`);
    // One run before the measuring, so that the engine's own compiling isn't counted.
    if (!unit) await measured(Object.values(runs)[0]());
    let first;
    for (const [size, prepare] of Object.entries(runs)) {
      const amount = median(await measured(prepare(), unit));
      first ??= amount;
      const shown = unit ? `${String(amount).padStart(10)} ${unit}` : `${amount.toFixed(3).padStart(10)} ms`;
      const growth = first > 0 ? `${(amount / first).toFixed(1).padStart(8)} ×` : "";
      console.log(`  ${size.padEnd(36)}${shown}${growth}`);
    }
  }
}
await server.close();

async function measured(runs, unit) {
  const amounts = [];
  const startedAt = performance.now();
  for await (const run of runs) {
    const before = performance.now();
    const counted = await run();
    amounts.push(unit ? counted : performance.now() - before);
    // A benchmark that counts something gets the same number each time, so one run is enough.
    if (unit || amounts.length === MOST_RUNS) break;
    if (amounts.length >= FEWEST_RUNS && performance.now() - startedAt > LONGEST_MS) break;
  }
  return amounts;
}

function median(amounts) {
  return amounts.sort((a, b) => a - b)[Math.floor(amounts.length / 2)];
}
