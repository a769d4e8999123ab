import { ensure } from "../../field-protocol/field-error";
import type { SqlConnection } from "../../platform/ports";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { StoreCheck } from "../device-store-port";
import { KNOWN_TRIPS_TABLE } from "./known-trips";

/** A field database whose phone tables are ready: until `initializeDevice` has run, everything is "unavailable". */
export interface DeviceDatabase {
  /** Runs on the shared connection, which sees what was committed. `check` is called before and after. */
  read<Result>(work: (connection: SqlConnection) => Promise<Result>, check?: StoreCheck): Promise<Result>;
  /** Runs in a transaction of its own, which is undone if the work throws. */
  write: EncryptedDatabase["transaction"];
}

export function createDeviceDatabase(
  open: EncryptedDatabase["open"],
  transaction: EncryptedDatabase["transaction"],
  ready: (connection: SqlConnection) => Promise<void> = requireReady,
): DeviceDatabase {
  const whenReady =
    <Result>(work: (connection: SqlConnection) => Promise<Result>) =>
    async (connection: SqlConnection) => {
      await ready(connection);
      return work(connection);
    };
  return {
    async read(work, check = () => {}) {
      check();
      const result = await whenReady(work)(await open());
      check();
      return result;
    },
    write: (work) => transaction(whenReady(work)),
  };
}

export async function requireReady(connection: SqlConnection): Promise<void> {
  let rows: number | undefined;
  try {
    const counted = await connection.queryFirst<{ rows: number }>(
      "SELECT count(*) AS rows FROM field_device_initialization",
    );
    rows = counted?.rows;
  } catch (failure) {
    if (!/no such table/i.test(String(failure))) throw failure;
  }
  ensure(rows === 1, "unavailable");
}

export const initializeDevice = (connection: SqlConnection) =>
  connection.exec(`
    CREATE TABLE IF NOT EXISTS field_device_initialization (id INTEGER PRIMARY KEY CHECK(id=1));
    INSERT OR IGNORE INTO field_device_initialization VALUES (1);
    ${KNOWN_TRIPS_TABLE}`);
