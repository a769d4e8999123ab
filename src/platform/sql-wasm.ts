import { Factory, SQLITE_ROW } from "@journeyapps/wa-sqlite";
import { MemoryVFS } from "@journeyapps/wa-sqlite/src/examples/MemoryVFS.js";
import type { SqlConnection, SqlRow, SqlValue } from "./ports";

/**
 * SQLCipher 4's file format, so that a database can move between a phone and this engine. Pages stay
 * in memory until the commit: the browser's file system must see them only under the exclusive lock.
 * Temporary tables and sorts stay there too, because nothing would encrypt them.
 */
const FILE_FORMAT = `
  PRAGMA cipher = 'sqlcipher'; PRAGMA legacy = 4;
  PRAGMA cache_spill = 0; PRAGMA temp_store = MEMORY;`;

/** The parts of the compiled module that its typings leave open. */
export interface WasmModule {
  ccall(name: string, returns: "int", types: readonly string[], values: readonly unknown[]): number;
}

/** A file in the engine's memory. Only the first `size` bytes of `data` belong to it. */
export interface MemoryFile {
  pathname: string;
  flags: number;
  size: number;
  data: ArrayBuffer;
}

/** The package's file system in memory, with the members that its typings leave out. It knows no locks. */
export const MemoryFiles = MemoryVFS as unknown as new (
  name: string,
  module: WasmModule,
) => SQLiteVFS & {
  name: string;
  mxPathname: number;
  mapNameToFile: Map<string, MemoryFile>;
  mapIdToFile: Map<number, MemoryFile>;
  jOpen(path: string | null, openFile: number, flags: number, answer: DataView): number | Promise<number>;
  jClose(openFile: number): number;
  jWrite(openFile: number, bytes: Uint8Array, offset: number): number;
  jSync(openFile: number): number | Promise<number>;
};

/** The encrypting SQLite engine. It isn't re-entrant: its caller gives it one call at a time. */
export function createWasmEngine(module: WasmModule) {
  const sqlite = Factory(module);

  return {
    /** Registers a file system of the engine, and an encrypting one above it. */
    addFileSystem(fileSystem: SQLiteVFS & { name: string }) {
      sqlite.vfs_register(fileSystem, false);
      const failed = module.ccall("sqlite3mc_vfs_create", "int", ["string", "int"], [fileSystem.name, 0]);
      if (failed) throw new Error(`No encryption over the file system ${fileSystem.name}: error ${failed}`);
    },

    async open(path: string, fileSystemName: string): Promise<SqlConnection> {
      const database = await sqlite.open_v2(path, undefined, `multipleciphers-${fileSystemName}`);
      const connection = connectionTo(sqlite, database);
      await connection.exec(FILE_FORMAT);
      return connection;
    },
  };
}

function connectionTo(sqlite: SQLiteAPI, database: number): SqlConnection {
  async function run(sql: string, parameters: readonly SqlValue[] = []) {
    const rows: SqlRow[] = [];
    // Without this option, the package would finalize a statement and not wait for it.
    for await (const statement of sqlite.statements(database, sql, { unscoped: true })) {
      try {
        sqlite.bind_collection(statement, parameters.map(toBound));
        const columns = sqlite.column_names(statement);
        while ((await sqlite.step(statement)) === SQLITE_ROW) {
          const values = sqlite.row(statement) as SqlValue[];
          rows.push(Object.fromEntries(columns.map((column, index) => [column, values[index] ?? null])));
        }
      } finally {
        await sqlite.finalize(statement);
      }
    }
    return rows;
  }

  return {
    async exec(batch) {
      await run(batch);
    },
    async execute(statement, parameters) {
      await run(statement, parameters);
      return { changes: sqlite.changes(database) };
    },
    queryFirst: async <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      ((await run(statement, parameters))[0] ?? null) as Row | null,
    queryAll: async <Row>(statement: string, parameters?: readonly SqlValue[]) =>
      (await run(statement, parameters)) as Row[],
    async cipherVersion() {
      // This engine has no "PRAGMA cipher_version". Only an encrypted file has a salt.
      const salted = await run("PRAGMA cipher_salt");
      if (salted.length === 0) return "";
      const [version] = await run("SELECT sqlite3mc_version() AS name");
      return String(version?.["name"] ?? "");
    },
    async close() {
      await sqlite.close(database);
    },
  };
}

/** Whole numbers as integers, as the phone binds them: the package makes a float of a large one. */
function toBound(value: SqlValue) {
  return typeof value === "number" && Number.isSafeInteger(value) ? BigInt(value) : value;
}
