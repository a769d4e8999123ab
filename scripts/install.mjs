import { spawnSync } from "node:child_process";
import { copyFileSync, existsSync, readFileSync } from "node:fs";

const LOCK = "package-lock.json";
const INSTALLED = "node_modules/.installed-lock.json";

/** Installs the packages when there are none yet, or when the lock file has changed since. */
export function installPackages() {
  requireNode();
  if (existsSync(INSTALLED) && readFileSync(INSTALLED, "utf8") === readFileSync(LOCK, "utf8")) return;
  console.log("Installing the packages: this takes a minute, and a network.");
  const { status } = spawnSync("npm", ["ci", "--loglevel=error"], { stdio: "inherit" });
  if (status !== 0) stop("The packages could not be installed: npm says why above.");
  copyFileSync(LOCK, INSTALLED);
}

function requireNode() {
  const { node } = JSON.parse(readFileSync("package.json", "utf8")).engines;
  const oldest = node.replace(">=", "");
  const { version } = process;
  if (version.slice(1).localeCompare(oldest, "en", { numeric: true }) < 0) {
    stop(`This is Node ${version}, and Pantrova needs ${oldest} or newer: https://nodejs.org`);
  }
}

/** Installs programs of the system where that is allowed. */
export function installPrograms(...names) {
  if (process.getuid?.() !== 0 || !existsSync("/usr/bin/apt-get")) return;
  for (const step of [["update"], ["install", "--yes", ...names]]) {
    spawnSync("apt-get", ["-qq", ...step], { stdio: "inherit" });
  }
}

/** Ends the script with what its user can do about it. */
export function stop(message) {
  console.error(message);
  process.exit(1);
}

/** The environment of every tool here: no telemetry, no look-ups on the network. */
export const quietEnv = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1" };
