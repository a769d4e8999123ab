// Runs every check of the project, one after the other, and stops at the first that fails.
// `--quick` leaves out the exports and the browser.
import { existsSync } from "node:fs";
import { spawnSync } from "node:child_process";
import { buildSqlCipher } from "../sqlcipher-tests/build.mjs";
import { installPackages, quietEnv, run } from "./install.mjs";

const quick = process.argv.includes("--quick");
const expoEnv = { ...quietEnv, CI: "1" };
const expo = (...parameters) => run("npx", ["expo", ...parameters], expoEnv);
const SOURCES = ["src", "routes", "backend", "test-support", "browser-tests", "sqlcipher-tests", "scripts"];

const checks = {
  "types of the phone's files": () => {
    expo("customize", "tsconfig.json");
    run("npx", ["tsc", "--noEmit"]);
  },
  "types of the browser's files": () => run("npx", ["tsc", "--noEmit", "-p", "tsconfig.web.json"]),
  lint: () => run("npx", ["oxlint", "--type-aware", "--deny-warnings", ...SOURCES]),
  formatting: () => run("npx", ["oxfmt", "--check", ...SOURCES]),
  tests: () => run("npx", ["vitest", "run", "--project", "plain", "--project", "screens"]),
};
const slowChecks = {
  "database files and the phone's SQLCipher": () => {
    const SQLCIPHER = buildSqlCipher();
    if (SQLCIPHER) run("npx", ["vitest", "run", "--project", "sqlcipher"], { ...quietEnv, SQLCIPHER });
    else leaveOut("gcc or OpenSSL's headers (libssl-dev) are not installed");
  },
  "browser build": () => expo("export", "--platform", "web", "--output-dir", "dist/web"),
  "connected browser build": () =>
    run("npx", ["expo", "export", "--platform", "web", "--output-dir", "dist/connected"], {
      ...expoEnv,
      PANTROVA_SESSION: "backend/session.json",
    }),
  "journeys in Chromium": () =>
    run("npx", ["vitest", "run", "--project", "browser"], { ...quietEnv, CHROMIUM: findChromium() }),
  "Android bundle": () => expo("export", "--platform", "android", "--output-dir", "dist/android"),
};

let leftOut = 0;
installPackages();
const wanted = Object.entries(quick ? checks : { ...checks, ...slowChecks });
for (const [name, check] of wanted) {
  console.log(`\n=== ${name}`);
  const startedAt = Date.now();
  check();
  console.log(`--- ${name}: ${((Date.now() - startedAt) / 1000).toFixed(1)} s`);
}
console.log(`\nChecks: ${wanted.length - leftOut} passed, 0 failed`);

function leaveOut(why) {
  leftOut += 1;
  console.log(`Left out: ${why}.`);
}

/** The setting CHROMIUM, a browser on the PATH, or one that is installed now where that is allowed. */
function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const found = onPath();
  if (found) return found;
  if (process.getuid?.() === 0 && existsSync("/usr/bin/apt-get")) {
    run("apt-get", ["-qq", "update"]);
    run("apt-get", ["-qq", "install", "--yes", "chromium"]);
  }
  const installed = onPath();
  if (!installed) throw new Error("Install Chromium, or name its program in the setting CHROMIUM.");
  return installed;
}

function onPath() {
  for (const name of ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"]) {
    const { status, stdout } = spawnSync("which", [name], { encoding: "utf8" });
    if (status === 0) return stdout.trim();
  }
  return undefined;
}
