import { createHash, randomFillSync, randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import app from "../app.json";
import { createSecureStoreModule } from "../test-support/phone/sealed-texts";
import { createExpoFetch } from "./expo-fetch";
import { createExpoFiles } from "./expo-files";
import { createExpoLock } from "./expo-lock";
import { ExpoNetwork } from "./expo-network";
import { createExpoSqlite } from "./expo-sqlite";
import { CACHE } from "./phone";
import { SharedObject } from "./shared-object";
import type { Surroundings } from "./surroundings";

const PHOTO = new Uint8Array(readFileSync("assets/samples/delivery-receipt.jpg"));
const MAY_USE = { granted: true, canAskAgain: true };
const SIZE = { width: 900, height: 1200 };

/** Stands in for `globalThis.expo`, through which the app reaches the phone's own services. */
export function createExpo(surroundings: Surroundings) {
  const { phone, version, keyStore, session, server, appState, whileAway } = surroundings;
  const { files, secrets } = phone;
  const keepInCache = (name: string, bytes: Uint8Array) => {
    files.set(CACHE + name, bytes);
    return CACHE + name;
  };

  const network = new ExpoNetwork(version, server !== undefined);
  const modules: Record<string, object> = {
    ExponentConstants: {
      executionEnvironment: "bare",
      manifest: JSON.stringify({ ...app.expo, extra: { session } }),
    },
    FileSystem: createExpoFiles(phone),
    ExpoSQLite: createExpoSqlite(phone),
    ExpoFetchModule: createExpoFetch(surroundings),
    ExpoSecureStore: createSecureStoreModule(secrets, keyStore),
    ExpoCrypto: {
      getRandomValues: randomFillSync,
      randomUUID,
      digest: (_sha256: string, answer: Uint8Array, bytes: Uint8Array) =>
        answer.set(createHash("sha256").update(bytes).digest()),
    },
    ExpoLocalAuthentication: createExpoLock(appState),
    ExpoNetwork: network,
    ExponentImagePicker: {
      getCameraPermissionsAsync: async () => MAY_USE,
      requestCameraPermissionsAsync: () => whileAway(() => MAY_USE),
      async launchCameraAsync() {
        // Asking for the permission covers the app for a moment, even when it was given long ago.
        await whileAway(() => MAY_USE);
        return whileAway(() => ({ assets: [{ uri: keepInCache(`${randomUUID()}.jpeg`, PHOTO), ...SIZE }] }));
      },
    },
    ExpoImageManipulator: {
      manipulate: () =>
        Object.assign(new SharedObject(), {
          renderAsync: async () => Object.assign(new SharedObject(), SIZE),
        }),
    },
    ExpoAsset: { downloadAsync: async (name: string) => keepInCache(name, PHOTO) },
    ExpoFontLoader: { getLoadedFonts: () => [], loadAsync: async () => {} },
    ExpoLinking: new SharedObject(),
    ExpoCryptoAES: { EncryptionKey: SharedObject, SealedData: SharedObject },
    ExpoUI: {},
  };
  return {
    modules,
    loseSignal() {
      delete surroundings.server;
      network.loseSignal();
    },
    takeConnection: () => network.takeFromAppAway(),
    EventEmitter: SharedObject,
    NativeModule: SharedObject,
    SharedObject,
    SharedRef: SharedObject,
    getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
  };
}
