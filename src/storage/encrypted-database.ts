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
   * Brings the schema to its version, in one transaction. The database is new when neither its key nor
   * its file was there, or when the app was killed, or failed, before this was done for the first time.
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
 * Stands before a key until its database is made: who finds it knows that no start came to its end. An earlier
 * release kept an item beside the key for that.
 */
const BEGUN = "first-start:";

/**
 * An encrypted database with a key made once for this installation. When key and file disagree, one of
 * them is lost: that is reported, and nothing is made anew in its place.
 */
export function createEncryptedDatabase(
  { name, key: keyItem, label, initialize }: EncryptedDatabaseConfiguration,
  ports: StoragePorts,
): EncryptedDatabase {
  const { files, secureStore, crypto } = ports;
  const keyUnavailable = `${label} key unavailable. Preserve this installation.`;
  const startItem = `${keyItem}.first-start`;
  /** Read once in a run of the app: each reading is one that a phone's key store can fail. */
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
   * Makes the database, or goes on where a run of the app was killed or failed, as on a full disk:
   * nobody has kept anything in it yet.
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
