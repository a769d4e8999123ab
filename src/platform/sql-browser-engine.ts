import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs";
import wasmAddress from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm";
import { BrowserFiles } from "./sql-browser-files";
import type { SqlEngine } from "./sql-waiting";
import { createWasmEngine, type WasmModule } from "./sql-wasm";

const FILE_SYSTEM = "browser";

export type BrowserEngine = Omit<SqlEngine, "exists">;

/** Encrypted databases in the browser's storage. */
export async function startEngine(): Promise<BrowserEngine> {
  const module: WasmModule = await createModule({ locateFile: () => wasmAddress });
  const files = new BrowserFiles(FILE_SYSTEM, module);
  const engine = createWasmEngine(module);
  engine.addFileSystem(files);
  return {
    open: (name) => engine.open(`/${name}`, FILE_SYSTEM),
    remove: (name) => files.remove(`/${name}`),
  };
}
