import type { SqlConnection, SqlRow, SqlValue } from "../src/platform/ports";
import { DOCUMENTS, type Phone } from "./phone";

const FOLDER = `${DOCUMENTS}SQLite`.replace("file://", "");
type Parameters = Record<string, SqlValue>;

/** The native side of the phone's databases, over the engine that the tests have in memory. */
export function createExpoSqlite({ databases, files }: Phone) {
  const nameOf = (path: string) => path.slice(FOLDER.length + 1);

  class NativeDatabase {
    private opened: SqlConnection | undefined;
    constructor(private readonly path: string) {}

    get connection() {
      if (!this.opened) throw new Error("Access to closed resource");
      return this.opened;
    }
    async initAsync() {
      this.opened = await databases.open(nameOf(this.path));
      files.set(`file://${this.path}`, new Uint8Array());
    }
    execAsync(batch: string) {
      return this.connection.exec(batch);
    }
    async prepareAsync(statement: NativeStatement, sql: string) {
      statement.sql = sql;
    }
    async closeAsync() {
      await this.connection.close();
      this.opened = undefined;
    }
  }

  class NativeStatement {
    sql = "";
    private rows: SqlRow[] = [];
    private failure: unknown;

    /** Takes the first step, and hands over its row. */
    async runAsync({ connection }: NativeDatabase, values: Parameters, bytes: Parameters) {
      const given = { ...values, ...bytes };
      const inOrder = Object.keys(given).map((_, place) => given[place]!);
      try {
        this.rows = await query(connection, this.sql, inOrder);
        const { changes } = (await connection.queryFirst<{ changes: number }>("SELECT changes() changes"))!;
        return { changes, lastInsertRowId: 0, firstRowValues: Object.values(this.rows[0] ?? {}) };
      } catch (failure) {
        this.failure = failure;
        throw failure;
      }
    }
    async getColumnNamesAsync() {
      return Object.keys(this.rows[0] ?? {});
    }
    async getAllAsync() {
      return this.rows.slice(1).map((row) => Object.values(row));
    }
    /** SQLite tells here once more why the last step failed. */
    async finalizeAsync() {
      if (this.failure) throw this.failure;
    }
  }

  return {
    defaultDatabaseDirectory: FOLDER,
    ensureDatabasePathExistsAsync: async () => {},
    deleteDatabaseAsync: (path: string) => databases.remove(nameOf(path)),
    NativeDatabase,
    NativeStatement,
  };
}

/** Tells how the database is encrypted: the phone's engine answers a pragma, and this one a method. */
async function query(connection: SqlConnection, sql: string, parameters: SqlValue[]): Promise<SqlRow[]> {
  if (sql !== "PRAGMA cipher_version") return connection.queryAll(sql, parameters);
  return [{ cipher_version: await connection.cipherVersion() }];
}
