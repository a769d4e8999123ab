import { createHash, randomFillSync, randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import app from "../app.json";
import { createExpoFetch } from "./expo-fetch";
import { createExpoFiles } from "./expo-files";
import { createExpoSqlite } from "./expo-sqlite";
import { CACHE } from "./phone";
import { SharedObject } from "./shared-object";
import type { Surroundings } from "./surroundings";

const PHOTO = new Uint8Array(readFileSync("assets/samples/delivery-receipt.jpg"));
const SIZE = { width: 900, height: 1200 };
const STRONG_BIOMETRICS = 3;

/** Stands in for `globalThis.expo`, through which the app reaches the phone's own services. */
export function createExpo({ phone, session, server, asked, whileAway }: Surroundings) {
  const { files, secrets } = phone;
  const keepInCache = (name: string, bytes: Uint8Array) => {
    files.set(CACHE + name, bytes);
    return CACHE + name;
  };

  const modules: Record<string, object> = {
    ExponentConstants: {
      executionEnvironment: "bare",
      manifest: JSON.stringify({ ...app.expo, extra: { session } }),
    },
    FileSystem: createExpoFiles(phone),
    ExpoSQLite: createExpoSqlite(phone),
    ExpoFetchModule: createExpoFetch(server, asked),
    ExpoSecureStore: {
      getValueWithKeyAsync: async (item: string) => secrets.get(item) ?? null,
      setValueWithKeyAsync: async (text: string, item: string) => void secrets.set(item, text),
      deleteValueWithKeyAsync: async (item: string) => void secrets.delete(item),
    },
    ExpoCrypto: {
      getRandomValues: randomFillSync,
      randomUUID,
      digest: (_sha256: string, answer: Uint8Array, bytes: Uint8Array) =>
        answer.set(createHash("sha256").update(bytes).digest()),
    },
    ExpoLocalAuthentication: {
      getEnrolledLevelAsync: async () => STRONG_BIOMETRICS,
      authenticateAsync: async () => ({ success: true }),
    },
    ExpoNetwork: Object.assign(new SharedObject(), {
      getNetworkStateAsync: async () => ({ type: server ? "CELLULAR" : "NONE" }),
    }),
    ExponentImagePicker: {
      requestCameraPermissionsAsync: () => whileAway(() => ({ granted: true, canAskAgain: true })),
      launchCameraAsync: () =>
        whileAway(() => ({ assets: [{ uri: keepInCache(`${randomUUID()}.jpeg`, PHOTO), ...SIZE }] })),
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
    EventEmitter: SharedObject,
    NativeModule: SharedObject,
    SharedObject,
    SharedRef: SharedObject,
    getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
  };
}
