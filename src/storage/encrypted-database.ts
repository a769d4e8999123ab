import type { SqlConnection } from "../platform/ports";
import { connect, orClose, storeNewKey, transactAndClose, type StoragePorts } from "./keyed-connection";

export interface EncryptedDatabaseConfiguration {
  /** The file's name. */
  name: string;
  /** The secure store's item that holds the key. */
  key: string;
  /** Names the database in messages. */
  label: string;
  /** Brings the schema to its version. The database is new when neither its key nor its file was there. */
  initialize(connection: SqlConnection, isNew: boolean): Promise<void>;
}

export interface EncryptedDatabase {
  /** The long-lived connection. It is opened once in a run of the app: a failure lasts until the next. */
  open(): Promise<SqlConnection>;
  /** Runs the work in one immediate transaction on a connection of its own. */
  transaction<Result>(work: (connection: SqlConnection) => Promise<Result>): Promise<Result>;
}

/**
 * An encrypted database with a key made once for this installation. When key and file disagree, one of
 * them is lost: that is reported, and nothing is made anew in its place.
 */
export function createEncryptedDatabase(
  { name, key: keyItem, label, initialize }: EncryptedDatabaseConfiguration,
  ports: StoragePorts,
): EncryptedDatabase {
  const { files, secureStore } = ports;
  const keyUnavailable = `${label} key unavailable. Preserve this installation.`;
  const newConnection = () => connect({ name, keyItem }, keyUnavailable, ports);
  let opened: Promise<SqlConnection> | undefined;

  async function openOnce() {
    const hasKey = (await secureStore.get(keyItem)) !== null;
    const hasFile = await files.exists(name);
    if (hasKey && !hasFile) throw new Error(`${label} database unavailable. Preserve this installation.`);
    if (!hasKey && hasFile) throw new Error(keyUnavailable);
    const isNew = !hasKey;
    if (isNew) await storeNewKey(keyItem, ports);

    const connection = await newConnection();
    await orClose(connection, async () => {
      if (!(await connection.cipherVersion())) {
        throw new Error(`Encrypted ${label.toLowerCase()} storage unavailable.`);
      }
      await connection.exec("PRAGMA journal_mode = DELETE;");
      await initialize(connection, isNew);
    });
    return connection;
  }

  // Two windows of a browser may start at once: both would make a key, and one would be lost.
  const open = () => (opened ??= files.exclusively(name, openOnce));

  return {
    open,
    async transaction(work) {
      await open();
      return transactAndClose(await newConnection(), work);
    },
  };
}
