import { done, inBrowserTable } from "./browser-storage";
import { loadPatiently } from "./load-patiently";
import type { SqlFiles } from "./ports";
import type { BrowserEngine } from "./sql-browser-engine";
import { waitForLocks } from "./sql-waiting";

let started: Promise<BrowserEngine> | undefined;

/** The engine comes when a database is first asked for: its program is larger than the app's. */
const engine = () => (started ??= startEngine());

async function startEngine() {
  if (!navigator.locks) throw new Error("Encrypted databases need a page from https or from localhost.");
  const { fetchProgram, startEngine: start } = await loadPatiently(() => import("./sql-browser-engine"));
  return start(await loadPatiently(fetchProgram));
}

/** Whether anything was ever committed to the database. This doesn't need the engine. */
async function exists(name: string): Promise<boolean> {
  const first = await inBrowserTable("blocks", "readonly", (table) => done(table.getKey([`/${name}`, 0])));
  return first !== undefined;
}

/** The browser's encrypted databases. Every window of the app shares them. */
export const sqlFiles: SqlFiles = {
  ...waitForLocks({
    exists,
    open: async (name) => (await engine()).open(name),
    remove: async (name) => (await engine()).remove(name),
  }),
  exists,
  exclusively: (name, work) => navigator.locks.request(`opening ${name}`, work),
};
