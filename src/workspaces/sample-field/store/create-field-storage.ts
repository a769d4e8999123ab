/*
 * Joins the device store and the company server's store over one `transaction`, so both work in
 * the same database. The device store is made first, because its `seed` goes into the server
 * store. The four money operations of the device are taken out of the top level and offered under
 * `financial`, beside the server's own.
 */
import type { Digest } from "../../../field-protocol/checks";
import type { FieldState } from "../../../field-protocol/state";
import type { FieldFinancialStorage, FieldServerStore } from "../../../field-server/ports";
import { createServerStore } from "../../../field-server/store/server-store";
import type { DeviceStore } from "../../../field/device-store-port";
import { createDeviceStore } from "../../../field/device-store/create-device-store";
import type { EncryptedDatabase } from "../../../storage/encrypted-database";

type MoneyWork = "journal" | "billingJournal" | "pending" | "admit";

/** The phone's store and the company server's, side by side in one database. */
export interface FieldStorage
  extends Omit<DeviceStore, "seed" | "initialize" | MoneyWork>, Pick<FieldServerStore, "setup" | "server"> {
  financial: FieldFinancialStorage & Pick<DeviceStore, MoneyWork>;
  /** Call `initialize` of `financial` after this: it makes the money books. */
  initialize(states: readonly FieldState[]): Promise<void>;
}

export function createFieldStorage(
  open: EncryptedDatabase["open"],
  transaction: EncryptedDatabase["transaction"],
  digest: Digest,
): FieldStorage {
  const { seed, initialize, journal, billingJournal, pending, admit, ...device } = createDeviceStore(
    open,
    transaction,
    digest,
  );
  const server = createServerStore(transaction, digest, seed);
  return {
    ...device,
    setup: server.setup,
    financial: { ...server.financial, journal, billingJournal, pending, admit },
    // Each step waits for the one before and a failure ends the run: when the server store
    // refuses, the device store's own `initialize` isn't reached.
    async initialize(states) {
      await seed.tables();
      await server.initialize(states);
      await initialize();
    },
    server: server.server,
  };
}
