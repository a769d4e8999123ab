import type { SqlConnection } from "../platform/ports";
import { connect, newKey, openOnce, orClose, transactAndClose, type StoragePorts } from "./keyed-connection";

export interface EncryptedDatabaseConfiguration {
  /** The file's name. */
  name: string;
  /** The secure store's item that holds the key. */
  key: string;
  /** Names the database in messages. */
  label: string;
  /**
   * Brings the schema to its version, in one transaction. `isNew`: the database is empty, because the app has
   * never started it before, or was killed or failed on its first start.
   */
  initialize(connection: SqlConnection, isNew: boolean): Promise<void>;
}

export interface EncryptedDatabase {
  /** The long-lived connection: see `openOnce`. */
  open(): Promise<SqlConnection>;
  /** Runs the work in one immediate transaction on a connection of its own. */
  transaction<Result>(work: (connection: SqlConnection) => Promise<Result>): Promise<Result>;
}

/**
 * The kept key begins with this until the first start has ended, so that the next start knows that the
 * database may still be missing. An earlier release kept an item of its own for this (`startItem`).
 */
const BEGUN = "first-start:";

/**
 * An encrypted database, whose key is made once for this installation. If only the key or only the file is
 * there, the other is lost. That is reported, and never covered up by making a new one.
 */
export function createEncryptedDatabase(
  { name, key: keyItem, label, initialize }: EncryptedDatabaseConfiguration,
  ports: StoragePorts,
): EncryptedDatabase {
  const { files, secureStore, crypto } = ports;
  const keyUnavailable = `${label} key unavailable. Preserve this installation.`;
  const startItem = `${keyItem}.first-start`;
  /** Read from the key store once in a run of the app, because each reading can fail. */
  let key: string | null = null;
  const newConnection = () => connect(name, key, keyUnavailable, files);
  const keptKey = () => secureStore.get(keyItem, "irreplaceable");

  const open = openOnce(ports, name, async () => {
    let kept = await keptKey();
    const hasFile = await files.exists(name);
    if (kept === null) {
      if (hasFile) throw new Error(keyUnavailable);
      await secureStore.set(keyItem, BEGUN + newKey(crypto), "irreplaceable");
      kept = await keptKey();
    }
    const isFirstStart = kept?.startsWith(BEGUN) || (await secureStore.get(startItem)) !== null;
    if (!hasFile && !isFirstStart)
      throw new Error(`${label} database unavailable. Preserve this installation.`);
    key = kept?.replace(BEGUN, "") ?? null;
    return isFirstStart ? start() : connectAndInitialize(false);
  });

  /**
   * The first start. It may go on with one that was killed, or that failed on a full disk: nothing was saved
   * in the database before.
   */
  async function start() {
    const connection = await connectAndInitialize(true);
    await orClose(connection, async () => {
      await secureStore.set(keyItem, key!, "irreplaceable");
      await secureStore.delete(startItem);
    });
    return connection;
  }

  async function connectAndInitialize(isFirstStart: boolean) {
    const connection = await newConnection();
    await orClose(connection, async () => {
      if (!(await connection.cipherVersion())) {
        throw new Error(`Encrypted ${label.toLowerCase()} storage unavailable.`);
      }
      await connection.exec("PRAGMA journal_mode = DELETE;");
      await initialize(connection, isFirstStart && (await isEmpty(connection)));
    });
    return connection;
  }

  return {
    open,
    async transaction(work) {
      await open();
      return transactAndClose(await newConnection(), work);
    },
  };
}

async function isEmpty(connection: SqlConnection) {
  return (await connection.queryFirst("SELECT name FROM sqlite_schema")) === null;
}
