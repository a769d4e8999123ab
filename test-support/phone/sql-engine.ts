import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import {
  SQLITE_BUSY,
  SQLITE_LOCK_EXCLUSIVE,
  SQLITE_LOCK_NONE,
  SQLITE_LOCK_PENDING,
  SQLITE_LOCK_RESERVED,
  SQLITE_OK,
} from "@journeyapps/wa-sqlite";
import createModule from "@journeyapps/wa-sqlite/dist/mc-wa-sqlite.mjs";
import type { TimerPorts } from "../../src/basics/expiry-timer";
import { createTurns } from "../../src/basics/turns";
import type { SqlFiles } from "../../src/platform/ports";
import { waitForLocks } from "../../src/platform/sql-waiting";
import { createWasmEngine, MemoryFiles, type WasmModule } from "../../src/platform/sql-wasm";

export interface MemorySqlFiles extends SqlFiles {
  /** A database's encrypted bytes, as another engine would read them. */
  readBytes(name: string): Promise<Uint8Array>;
  writeBytes(name: string, bytes: Uint8Array): Promise<void>;
  /**
   * What the app finds after it was killed: copies of its files, without the connections and locks that were open.
   * The killed run may go on writing to the old files.
   */
  afterKill(): Promise<MemorySqlFiles>;
}

const FILE_SYSTEM = "memory";
let engine: ReturnType<typeof startEngine> | undefined;
let folders = 0;
/** An app that was killed may still be opening its files. Two openings at once would give both the same connection. */
const openInTurn = createTurns();

/**
 * Encrypted databases in memory: the real SQLite engine of the browser build, with locks, behind the
 * app's own waiting. Each call gives an empty place of its own.
 */
export function createMemorySqlFiles(timers?: TimerPorts): MemorySqlFiles {
  const folder = `/${(folders += 1)}/`;
  const started = () => (engine ??= startEngine());

  const files = waitForLocks(
    {
      exists: async (name) => (await started()).files.has(folder + name),
      open: (name) => openInTurn(async () => (await started()).open(folder + name, FILE_SYSTEM)),
      async remove(name) {
        const { files: stored } = await started();
        stored.delete(`${folder}${name}-journal`);
        stored.delete(folder + name);
      },
    },
    timers,
  );

  return {
    ...files,
    async readBytes(name) {
      const file = (await started()).files.get(folder + name);
      if (!file) throw new Error(`There is no file ${name}.`);
      return new Uint8Array(file.data.slice(0, file.size));
    },
    async writeBytes(name, bytes) {
      const pathname = folder + name;
      const data = new Uint8Array(bytes).buffer;
      (await started()).files.set(pathname, { pathname, flags: 0, size: bytes.length, data });
    },
    async afterKill() {
      const left = createMemorySqlFiles(timers);
      const { files: stored } = await started();
      // Copied before anything is awaited, since the killed run may still be writing.
      const found = Array.from(stored.values())
        .filter(({ pathname }) => pathname.startsWith(folder))
        .map(({ pathname, data, size }) => [pathname, new Uint8Array(data.slice(0, size))] as const);
      for (const [path, bytes] of found) await left.writeBytes(path.slice(folder.length), bytes);
      return left;
    },
  };
}

async function startEngine() {
  const wasm = createRequire(import.meta.url).resolve("@journeyapps/wa-sqlite/dist/mc-wa-sqlite.wasm");
  const module: WasmModule = await createModule({ wasmBinary: await readFile(wasm) });
  const fileSystem = new LockingMemoryFiles(FILE_SYSTEM, module);
  const wasmEngine = createWasmEngine(module);
  wasmEngine.addFileSystem(fileSystem);
  return { files: fileSystem.mapNameToFile, open: wasmEngine.open };
}

/** The package's memory file system, with SQLite's locks, which it lacks: a second writer is refused. */
class LockingMemoryFiles extends MemoryFiles {
  /** Room for the name of the folder, and the longest file name of the app. */
  override mxPathname = 256;
  private readonly levels = new Map<number, number>();

  jLock(openFile: number, level: number) {
    const others = this.highestLevelOfOthers(openFile);
    const refused =
      level === SQLITE_LOCK_EXCLUSIVE
        ? others > SQLITE_LOCK_NONE
        : others >= (level === SQLITE_LOCK_RESERVED ? SQLITE_LOCK_RESERVED : SQLITE_LOCK_PENDING);
    if (refused) return SQLITE_BUSY;
    this.levels.set(openFile, level);
    return SQLITE_OK;
  }

  jUnlock(openFile: number, level: number) {
    this.levels.set(openFile, level);
    return SQLITE_OK;
  }

  jCheckReservedLock(openFile: number, answer: DataView) {
    answer.setInt32(0, this.highestLevelOfOthers(openFile) >= SQLITE_LOCK_RESERVED ? 1 : 0, true);
    return SQLITE_OK;
  }

  override jClose(openFile: number) {
    this.levels.delete(openFile);
    return super.jClose(openFile);
  }

  private highestLevelOfOthers(openFile: number) {
    const file = this.mapIdToFile.get(openFile);
    let highest = SQLITE_LOCK_NONE as number;
    for (const [other, level] of this.levels) {
      if (other !== openFile && this.mapIdToFile.get(other) === file) highest = Math.max(highest, level);
    }
    return highest;
  }
}
