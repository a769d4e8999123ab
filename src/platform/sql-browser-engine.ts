import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs";
import wasmAddress from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm";
import { BrowserFiles } from "./sql-browser-files";
import type { SqlEngine } from "./sql-waiting";
import { createWasmEngine, type WasmModule } from "./sql-wasm";

const FILE_SYSTEM = "browser";

export type BrowserEngine = Omit<SqlEngine, "exists">;

/** Loads the engine's program apart from its start: a lost connection can be tried again, a failed start can't. */
export async function fetchProgram(): Promise<ArrayBuffer> {
  const reply = await fetch(wasmAddress);
  if (!reply.ok) throw new Error(`The database engine's program is not there: ${reply.status}`);
  return reply.arrayBuffer();
}

/** Encrypted databases in the browser's storage. */
export async function startEngine(wasmBinary: ArrayBuffer): Promise<BrowserEngine> {
  const module: WasmModule = await createModule({ wasmBinary });
  const files = new BrowserFiles(FILE_SYSTEM, module);
  const engine = createWasmEngine(module);
  engine.addFileSystem(files);
  return {
    open: (name) => engine.open(`/${name}`, FILE_SYSTEM),
    remove: (name) => files.remove(`/${name}`),
  };
}
