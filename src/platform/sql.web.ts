import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.mjs";
import wasmAddress from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite-async.wasm";
import { IDBBatchAtomicVFS } from "@journeyapps/wa-sqlite/src/examples/IDBBatchAtomicVFS.js";
import type { SqlFiles } from "./ports";
import { waitForLocks, type SqlEngine } from "./sql-waiting";
import { createWasmEngine, type WasmModule } from "./sql-wasm";

/** What the file system has beside the members that its typings know. */
interface IndexedDbFiles extends SQLiteVFS {
  name: string;
  jAccess(path: string, flags: number, exists: DataView): Promise<number>;
  jDelete(path: string, syncDirectory: number): Promise<number>;
}
const IndexedDbFiles = IDBBatchAtomicVFS as unknown as {
  create(name: string, module: WasmModule, options: object): Promise<IndexedDbFiles>;
};

const INDEXED_DB = "pantrova-databases";

let started: ReturnType<typeof startEngine> | undefined;
const fileSystemsByName = new Map<string, ReturnType<typeof addFileSystem>>();

async function startEngine() {
  if (!navigator.locks) throw new Error("Encrypted databases need a page from https or from localhost.");
  const module: WasmModule = await createModule({ locateFile: () => wasmAddress });
  return { module, ...createWasmEngine(module) };
}

/**
 * Each database has a file system of its own. A shared one remembers a lock's name by the file's
 * address in memory, and would lock the wrong database once that address is used again.
 */
async function addFileSystem(name: string) {
  const engine = await (started ??= startEngine());
  // Locks are waited for without end, but held for one commit only. A writer's lock is never waited for.
  const locks = { lockPolicy: "shared", lockTimeout: Infinity };
  const fileSystem = await IndexedDbFiles.create(name, engine.module, { idbName: INDEXED_DB, ...locks });
  engine.addFileSystem(fileSystem);
  return { engine, fileSystem };
}

function fileSystemOf(name: string) {
  let fileSystem = fileSystemsByName.get(name);
  if (!fileSystem) fileSystemsByName.set(name, (fileSystem = addFileSystem(name)));
  return fileSystem;
}

const indexedDbEngine: SqlEngine = {
  async exists(name) {
    const { fileSystem } = await fileSystemOf(name);
    const answer = new DataView(new ArrayBuffer(4));
    refuseError(await fileSystem.jAccess(`/${name}`, 0, answer), name);
    return answer.getInt32(0, true) === 1;
  },
  async open(name) {
    const { engine, fileSystem } = await fileSystemOf(name);
    return engine.open(`/${name}`, fileSystem.name);
  },
  async remove(name) {
    const { fileSystem } = await fileSystemOf(name);
    refuseError(await fileSystem.jDelete(`/${name}`, 1), name);
  },
};

function refuseError(code: number, name: string) {
  if (code !== 0) throw new Error(`The browser's storage failed for ${name}: error ${code}`);
}

/** The browser's encrypted databases, in IndexedDB. Every window of the app shares them. */
export const sqlFiles: SqlFiles = {
  ...waitForLocks(indexedDbEngine),
  exclusively: (name, work) => navigator.locks.request(`opening ${name}`, work),
};
