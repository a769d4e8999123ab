import type { Digest } from "../../field-protocol/checks";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import type { StoragePorts } from "../../storage/keyed-connection";
import type { DeviceStore } from "../device-store-port";
import { createDeviceStore } from "../device-store/create-device-store";
import { initializeDevice } from "../device-store/device-database";
import type { ForgetPhotos } from "../device-store/queue-rows";
import { CONNECTED_FIELD_DATABASE } from "./schema";

/**
 * The phone's store in the connected field database. If there is no database yet, the first operation that
 * needs it makes it: new users can sign in before a browser has fetched the database engine.
 */
export function createConnectedStore(
  storage: StoragePorts,
  digest: Digest,
  forgetPhotos: ForgetPhotos,
): DeviceStore {
  const { name, key } = CONNECTED_FIELD_DATABASE;
  const database = createEncryptedDatabase(CONNECTED_FIELD_DATABASE, storage);
  let prepared: Promise<void> | undefined;

  const isStored = async () =>
    (await storage.files.exists(name)) || (await storage.secureStore.get(key, "irreplaceable")) !== null;

  async function prepare() {
    prepared ??= database.transaction(initializeDevice);
    try {
      await prepared;
    } catch (failure) {
      // The disk may have been full, and have room later: the next call tries again.
      prepared = undefined;
      throw failure;
    }
  }

  const store = createDeviceStore(
    async () => {
      await prepare();
      return database.open();
    },
    async (work) => {
      await prepare();
      return database.transaction(work);
    },
    digest,
    forgetPhotos,
  );
  return {
    ...store,
    async initialize() {
      if (await isStored()) await prepare();
    },
  };
}
