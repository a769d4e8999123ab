import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs";
import wasmAddress from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm";
import type { SqlFiles } from "./ports";
import { BrowserFiles } from "./sql-browser-files";
import { waitForLocks, type SqlEngine } from "./sql-waiting";
import { createWasmEngine, type WasmModule } from "./sql-wasm";

const FILE_SYSTEM = "browser";
let started: ReturnType<typeof startEngine> | undefined;

async function startEngine() {
  if (!navigator.locks) throw new Error("Encrypted databases need a page from https or from localhost.");
  const module: WasmModule = await createModule({ locateFile: () => wasmAddress });
  const files = new BrowserFiles(FILE_SYSTEM, module);
  const engine = createWasmEngine(module);
  engine.addFileSystem(files);
  return { files, open: engine.open };
}

const engine = () => (started ??= startEngine());

const browserEngine: SqlEngine = {
  exists: async (name) => (await engine()).files.isStored(`/${name}`),
  open: async (name) => (await engine()).open(`/${name}`, FILE_SYSTEM),
  remove: async (name) => (await engine()).files.remove(`/${name}`),
};

/** The browser's encrypted databases. Every window of the app shares them. */
export const sqlFiles: SqlFiles = {
  ...waitForLocks(browserEngine),
  exclusively: (name, work) => navigator.locks.request(`opening ${name}`, work),
};
