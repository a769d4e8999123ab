import type { Seal, SealedTexts } from "../../src/platform/two-copies";

/** What a phone keeps of the app's sealed texts when the app ends. */
export interface KeptTexts {
  /** The texts by service and name. Each is sealed with the key of this number. */
  texts: Map<string, { text: string; key: number }>;
  /** The phone's own keys, by service. */
  keys: Map<string, number>;
}

export interface KeyStore {
  /** Whether the phone's key store does what it is asked now: at first always. */
  answers(question: string): boolean;
  /** On a full disk nothing is stored, and nothing deleted. */
  isDiskFull: boolean;
}

export const createKeptTexts = (): KeptTexts => ({ texts: new Map(), keys: new Map() });
export const copyOfTexts = ({ texts, keys }: KeptTexts): KeptTexts => ({
  texts: new Map(texts),
  keys: new Map(keys),
});

/**
 * The native side of `expo-secure-store` in one run of the app. Its answers are those of the package: a key that the
 * phone's key store doesn't find at the moment is taken for one that is gone.
 */
export function createSecureStoreModule(
  kept: KeptTexts,
  keyStore: KeyStore = { answers: () => true, isDiskFull: false },
) {
  const inMemory = new Map(kept.texts);
  const placeOf = (item: string, { keychainService = "key_v1" }: Seal = {}) => ({
    service: keychainService,
    place: `${keychainService}-${item}`,
  });
  const finds = (service: string, question: string) =>
    keyStore.answers(`find the key to ${question}`) && kept.keys.has(service);

  function ask(question: string) {
    if (!keyStore.answers(question)) throw new Error(`The key store failed to ${question}`);
  }
  function commit() {
    if (!keyStore.isDiskFull) kept.texts = new Map(inMemory);
    return !keyStore.isDiskFull;
  }
  function remove(place: string) {
    if (inMemory.delete(place) && !commit()) throw new Error("Could not delete the item from SecureStore");
  }

  return {
    async getValueWithKeyAsync(item: string, options?: Seal) {
      const { service, place } = placeOf(item, options);
      const sealed = inMemory.get(place);
      if (!sealed) return null;
      const isLost = !finds(service, `read ${place}`);
      if (!isLost) ask(`read ${place}`);
      if (!isLost && kept.keys.get(service) === sealed.key) return sealed.text;
      remove(place);
      return null;
    },
    async setValueWithKeyAsync(text: string, item: string, options?: Seal) {
      const { service, place } = placeOf(item, options);
      if (!finds(service, `write ${place}`)) {
        ask(`make a key to write ${place}`);
        // Replaces the old key, which may still be there and only wasn't found.
        kept.keys.set(service, (kept.keys.get(service) ?? 0) + 1);
      }
      ask(`write ${place}`);
      inMemory.set(place, { text, key: kept.keys.get(service)! });
      commit();
    },
    async deleteValueWithKeyAsync(item: string, options?: Seal) {
      remove(placeOf(item, options).place);
    },
  };
}

/** The package itself over its native side. */
export const asPackage = (native: ReturnType<typeof createSecureStoreModule>): SealedTexts => ({
  getItemAsync: native.getValueWithKeyAsync,
  setItemAsync: (item, text, options) => native.setValueWithKeyAsync(text, item, options),
  deleteItemAsync: native.deleteValueWithKeyAsync,
});
