import { loadPatiently } from "./load-patiently";
import type { SqlFiles } from "./ports";
import { waitForLocks, type SqlEngine } from "./sql-waiting";

let started: Promise<SqlEngine> | undefined;

/** The engine comes when a database is first asked for: its program is larger than the app's. */
const engine = () => (started ??= startEngine());

async function startEngine() {
  if (!navigator.locks) throw new Error("Encrypted databases need a page from https or from localhost.");
  const browser = await loadPatiently(() => import("./sql-browser-engine"));
  return browser.startEngine();
}

/** The browser's encrypted databases. Every window of the app shares them. */
export const sqlFiles: SqlFiles = {
  ...waitForLocks({
    exists: async (name) => (await engine()).exists(name),
    open: async (name) => (await engine()).open(name),
    remove: async (name) => (await engine()).remove(name),
  }),
  exclusively: (name, work) => navigator.locks.request(`opening ${name}`, work),
};
