import {
  SQLITE_BUSY,
  SQLITE_CANTOPEN,
  SQLITE_FULL,
  SQLITE_IOERR,
  SQLITE_LOCK_EXCLUSIVE,
  SQLITE_LOCK_NONE,
  SQLITE_LOCK_RESERVED,
  SQLITE_LOCK_SHARED,
  SQLITE_OK,
  SQLITE_OPEN_MAIN_DB,
} from "@journeyapps/wa-sqlite";
import { done, inBrowserTable } from "./browser-storage";
import { MemoryFiles } from "./sql-wasm";

const BLOCK_BYTES = 4096;

/** Longer than any commit takes: a lock that is kept for longer is a fault, to be told and not waited for. */
const LOCK_TIMEOUT_MS = 10_000;

/** A piece of a database, stored under the database's path and the piece's place in it. */
interface Block {
  path: string;
  place: number;
  /** The number of the commit that wrote it. */
  version: number;
  /**
   * The size of the whole database after that commit. Every commit writes the first block, whose size is the
   * current one.
   */
  fileSize: number;
  bytes: Uint8Array;
}

interface Database {
  /** The commit that the copy in memory stands at; undefined after a failed commit, when that copy is worthless. */
  version: number | undefined;
  changedPlaces: Set<number>;
}

/** The functions that free the locks of one open file. */
interface HeldLocks {
  /** Held together by all who read, or alone by the one who commits. */
  content?: (() => void) | undefined;
  /** Held by the one transaction that may write. */
  writing?: (() => void) | undefined;
}

/**
 * SQLite's files in a browser. The engine works on them in memory. A commit reaches the disk in one
 * transaction of the browser: whole, or not at all when the disk is full or the window closes. Each
 * lock begins with what other windows have committed since. Journals never leave the memory.
 *
 * None of these operations may throw: the engine would wait for the answer for ever.
 */
export class BrowserFiles extends MemoryFiles {
  private readonly databases = new Map<string, Database>();
  private readonly locks = new Map<number, HeldLocks>();

  override async jOpen(path: string | null, openFile: number, flags: number, answer: DataView) {
    const code = super.jOpen(path, openFile, flags, answer);
    if (code !== SQLITE_OK || !path || !(flags & SQLITE_OPEN_MAIN_DB)) return code;
    this.locks.set(openFile, {});
    if (!this.databases.has(path)) this.databases.set(path, { version: 0, changedPlaces: new Set() });
    return (await this.catchUp(openFile)) ? SQLITE_OK : SQLITE_CANTOPEN;
  }

  override jClose(openFile: number) {
    this.freeLocks(openFile);
    this.locks.delete(openFile);
    return super.jClose(openFile);
  }

  override jWrite(openFile: number, bytes: Uint8Array, offset: number) {
    const changed = this.databases.get(this.pathOf(openFile))?.changedPlaces;
    const end = (offset + bytes.length) / BLOCK_BYTES;
    for (let place = Math.floor(offset / BLOCK_BYTES); place < end; place += 1) changed?.add(place);
    return super.jWrite(openFile, bytes, offset);
  }

  /** Stores a commit. SQLite calls this once in each, after its last write. */
  override async jSync(openFile: number) {
    const path = this.pathOf(openFile);
    const database = this.databases.get(path);
    // After a failed commit SQLite restores the copy in memory. The disk was never changed, so there is
    // nothing to store.
    if (database?.version === undefined) return SQLITE_OK;
    try {
      await this.store(path, database.version + 1, database.changedPlaces);
      database.version += 1;
      database.changedPlaces.clear();
      return SQLITE_OK;
    } catch (failure) {
      database.version = undefined;
      return failure instanceof Error && failure.name === "QuotaExceededError" ? SQLITE_FULL : SQLITE_IOERR;
    }
  }

  async jLock(openFile: number, level: number) {
    const path = this.pathOf(openFile);
    const held = this.locks.get(openFile)!;
    switch (level) {
      case SQLITE_LOCK_SHARED:
        held.content = await lock(`${path} content`, { mode: "shared" });
        if (!held.content) return SQLITE_BUSY;
        if (await this.catchUp(openFile)) return SQLITE_OK;
        this.freeLocks(openFile);
        return SQLITE_IOERR;
      case SQLITE_LOCK_RESERVED:
        held.writing ??= await lock(`${path} writing`, { ifAvailable: true });
        return held.writing ? SQLITE_OK : SQLITE_BUSY;
      case SQLITE_LOCK_EXCLUSIVE:
        // Frees the lock for reading first. No other commit can slip in between: it would need the lock for
        // writing, which is held here.
        held.content?.();
        held.content = await lock(`${path} content`);
        return held.content ? SQLITE_OK : SQLITE_BUSY;
      default:
        return SQLITE_OK;
    }
  }

  /** SQLite first goes down to a shared lock and right after it to none, so only the second step frees anything. */
  jUnlock(openFile: number, level: number) {
    if (level === SQLITE_LOCK_NONE) this.freeLocks(openFile);
    return SQLITE_OK;
  }

  async jCheckReservedLock(openFile: number, answer: DataView) {
    const free = await lock(`${this.pathOf(openFile)} writing`, { ifAvailable: true });
    free?.();
    answer.setInt32(0, free ? 0 : 1, true);
    return SQLITE_OK;
  }

  async remove(path: string): Promise<void> {
    await inBrowserTable("blocks", "readwrite", (table) => done(table.delete(blocksFrom(path, 0))));
    this.databases.delete(path);
    this.mapNameToFile.delete(path);
  }

  private pathOf(openFile: number) {
    return this.mapIdToFile.get(openFile)!.pathname;
  }

  private freeLocks(openFile: number) {
    const held = this.locks.get(openFile);
    held?.content?.();
    held?.writing?.();
    if (held) this.locks.set(openFile, {});
  }

  private async store(path: string, version: number, places: Set<number>) {
    const { size: fileSize, data } = this.mapNameToFile.get(path)!;
    await inBrowserTable("blocks", "readwrite", async (table) => {
      for (const place of places.add(0)) {
        const end = Math.min((place + 1) * BLOCK_BYTES, fileSize);
        const bytes = new Uint8Array(data.slice(place * BLOCK_BYTES, end));
        const block: Block = { path, place, version, fileSize, bytes };
        table.put(block, [path, place]);
      }
      await done(table.delete(blocksFrom(path, Math.ceil(fileSize / BLOCK_BYTES))));
    });
  }

  /** Reads what other windows have committed since this memory's version. False when the browser refuses to read it. */
  private async catchUp(openFile: number): Promise<boolean> {
    const file = this.mapIdToFile.get(openFile)!;
    const database = this.databases.get(file.pathname)!;
    const known = database.version ?? 0;
    const unseen = IDBKeyRange.bound([file.pathname, known + 1], [file.pathname, Infinity]);
    try {
      const blocks: Block[] = await inBrowserTable("blocks", "readonly", (table) =>
        done(table.index("version").getAll(unseen)),
      );
      for (const { bytes, place } of blocks) super.jWrite(openFile, bytes, place * BLOCK_BYTES);
      const first = blocks.find(({ place }) => place === 0);
      if (first || known === 0) file.size = first?.fileSize ?? 0;
      database.version = first?.version ?? known;
      database.changedPlaces.clear();
      return true;
    } catch {
      return false;
    }
  }
}

/** Every block of a database from that place on. */
function blocksFrom(path: string, place: number) {
  return IDBKeyRange.bound([path, place], [path, Infinity]);
}

/**
 * Takes one of the browser's locks, which hold for all its windows and end with the window. Returns the
 * function that frees the lock; undefined when another window holds it.
 */
function lock(name: string, options: LockOptions = {}): Promise<(() => void) | undefined> {
  const patience = options.ifAvailable ? {} : { signal: AbortSignal.timeout(LOCK_TIMEOUT_MS) };
  return new Promise((resolve) => {
    const held = navigator.locks.request(name, { ...options, ...patience }, (granted) =>
      granted ? new Promise<void>((free) => resolve(free)) : resolve(undefined),
    );
    held.catch(() => resolve(undefined));
  });
}
