import { spawnSync } from "node:child_process";
import { copyFileSync, existsSync, readFileSync } from "node:fs";

const LOCK = "package-lock.json";
const INSTALLED = "node_modules/.installed-lock.json";

/** Installs the packages when there are none yet, or when the lock file has changed since. */
export function installPackages() {
  if (existsSync(INSTALLED) && readFileSync(INSTALLED, "utf8") === readFileSync(LOCK, "utf8")) return;
  run("npm", ["ci", "--loglevel=error"]);
  copyFileSync(LOCK, INSTALLED);
}

/** The environment of every tool here: no telemetry, no look-ups on the network. */
export const quietEnv = { ...process.env, EXPO_OFFLINE: "1", EXPO_NO_TELEMETRY: "1" };

/** Runs a tool in this terminal. Its failure ends the script: the tool has said why. */
export function run(command, parameters, env = quietEnv) {
  const { status, error } = spawnSync(command, parameters, { stdio: "inherit", env });
  if (error) throw error;
  if (status === 0) return;
  console.error(`\nFailed: ${command} ${parameters.join(" ")}`);
  process.exit(1);
}
