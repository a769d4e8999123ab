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
  for (const { work, mustHold, runs } of benchmarks) {
    console.log(`\n${work} (${mustHold})`);
    // The first measurement would include the engine's own: what it compiles on the way.
    await timed(Object.values(runs)[0]());
    let first;
    for (const [size, prepare] of Object.entries(runs)) {
      const ms = median(await timed(prepare()));
      first ??= ms;
      console.log(
        `  ${size.padEnd(36)}${ms.toFixed(3).padStart(10)} ms${(ms / first).toFixed(1).padStart(8)} ×`,
      );
    }
  }
}
await server.close();

async function timed(runs) {
  const times = [];
  const startedAt = performance.now();
  for await (const run of runs) {
    const before = performance.now();
    await run();
    times.push(performance.now() - before);
    if (times.length === MOST_RUNS) break;
    if (times.length >= FEWEST_RUNS && performance.now() - startedAt > LONGEST_MS) break;
  }
  return times;
}

function median(times) {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)];
}
