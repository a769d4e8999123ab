/** Texts that the phone seals. Each service has a key of its own in the phone's key store. */
export interface SealedTexts {
  getItemAsync(item: string, options?: Seal): Promise<string | null>;
  setItemAsync(item: string, text: string, options?: Seal): Promise<void>;
  deleteItemAsync(item: string, options?: Seal): Promise<void>;
}

export interface Seal {
  keychainService?: string;
}

/** Where phones have kept the one copy that they had at first. */
const FIRST: Seal = {};
const SECOND: Seal = { keychainService: "pantrova.second-copy" };
const TRIAL: Seal = { keychainService: "pantrova.trial" };
const TRIAL_ITEM = "pantrova.trial";

/** A key store that doesn't answer may do so in a moment: most of all after the phone's own start. */
const PAUSES_MS = [500, 1000, 2000, 4000, 8000];

export interface TwoCopies {
  get(item: string): Promise<string | null>;
  set(item: string, text: string): Promise<void>;
  delete(item: string): Promise<void>;
}

/**
 * Keeps each text twice, sealed by two keys of the phone. The package takes a key that the key store doesn't find for
 * one that is gone: it deletes the text that it should read, and before it writes one it makes a new key, with which
 * all texts of the old one are lost. So no copy is touched before the key store has shown that it works, and a lost
 * one is made again from the other.
 */
export function createTwoCopies(texts: SealedTexts, pause: (ms: number) => Promise<unknown>): TwoCopies {
  async function requireKeyStore() {
    await texts.setItemAsync(TRIAL_ITEM, "1", TRIAL);
    if ((await texts.getItemAsync(TRIAL_ITEM, TRIAL)) === null)
      throw new Error("This phone's key store does not answer. What it keeps is left as it is.");
  }

  async function waitForKeyStore() {
    for (const pauseMs of PAUSES_MS) {
      try {
        return await requireKeyStore();
      } catch {
        await pause(pauseMs);
      }
    }
    return requireKeyStore();
  }

  /** Some failures are told, and change nothing. */
  async function askTwice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    try {
      return await ask();
    } catch {
      await waitForKeyStore();
      return ask();
    }
  }

  async function keepSecond(item: string, text: string) {
    if ((await texts.getItemAsync(item, SECOND).catch(() => null)) === text) return;
    await requireKeyStore();
    await texts.setItemAsync(item, text, SECOND);
  }

  return {
    async get(item) {
      await waitForKeyStore();
      let failure: unknown;
      const first = await askTwice(() => texts.getItemAsync(item, FIRST)).catch((error: unknown) => {
        failure = error;
        return null;
      });
      // The text is at hand. What can't be copied now is copied at the next start.
      if (first !== null) {
        await keepSecond(item, first).catch(() => {});
        return first;
      }
      await waitForKeyStore();
      const second = await askTwice(() => texts.getItemAsync(item, SECOND));
      if (second !== null) await texts.setItemAsync(item, second, FIRST).catch(() => {});
      else if (failure) throw failure;
      return second;
    },
    async set(item, text) {
      await waitForKeyStore();
      for (const seal of [FIRST, SECOND]) await askTwice(() => texts.setItemAsync(item, text, seal));
    },
    async delete(item) {
      for (const seal of [FIRST, SECOND]) await texts.deleteItemAsync(item, seal);
    },
  };
}
