import { PassingFailure } from "../basics/passing-failure";

/** Texts that the phone seals. Each service has a key of its own in the phone's key store. */
export interface SealedTexts {
  getItemAsync(item: string, options?: Seal): Promise<string | null>;
  setItemAsync(item: string, text: string, options?: Seal): Promise<void>;
  deleteItemAsync(item: string, options?: Seal): Promise<void>;
}

export interface Seal {
  keychainService?: string;
}

/** A key of the phone for each copy alone: a write that fails can cost whatever the same key has sealed. */
const copiesOf = (item: string): readonly Seal[] => [
  { keychainService: `${item}.first-copy` },
  { keychainService: `${item}.second-copy` },
];
/** Where earlier releases have kept the only copy, all under one key of the phone. So nothing is written there. */
const EARLIER: Seal = {};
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
 * one is made again from any other.
 */
export function createTwoCopies(texts: SealedTexts, pause: (ms: number) => Promise<unknown>): TwoCopies {
  async function requireKeyStore() {
    await texts.setItemAsync(TRIAL_ITEM, "1", TRIAL);
    if ((await texts.getItemAsync(TRIAL_ITEM, TRIAL)) === null) throw new Error("The trial text is lost.");
  }

  async function waitForKeyStore() {
    for (const pauseMs of PAUSES_MS) {
      try {
        await requireKeyStore();
        return;
      } catch {
        await pause(pauseMs);
      }
    }
    await requireKeyStore().catch((cause: unknown) => {
      const message = "This phone's key store does not answer. What it keeps is left as it is.";
      throw new PassingFailure(message, { cause });
    });
  }

  /** A failure that the key store reports has changed nothing: once it works again, the same is asked once more. */
  async function askTwice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    try {
      return await ask();
    } catch {
      await waitForKeyStore();
      return ask();
    }
  }

  /** What can't be copied now is copied at the next start. */
  async function complete(item: string, text: string, found: Seal) {
    for (const seal of copiesOf(item)) {
      if (
        seal.keychainService === found.keychainService ||
        (await texts.getItemAsync(item, seal).catch(() => null)) === text
      )
        continue;
      await requireKeyStore();
      await texts.setItemAsync(item, text, seal);
    }
  }

  return {
    async get(item) {
      let failure: unknown;
      for (const seal of [...copiesOf(item), EARLIER]) {
        await waitForKeyStore();
        const text = await askTwice(() => texts.getItemAsync(item, seal)).catch((error: unknown) => {
          failure = error;
          return null;
        });
        if (text === null) continue;
        await complete(item, text, seal).catch(() => {});
        return text;
      }
      if (failure) throw failure;
      return null;
    },
    async set(item, text) {
      for (const seal of copiesOf(item)) {
        await waitForKeyStore();
        await askTwice(() => texts.setItemAsync(item, text, seal));
      }
    },
    async delete(item) {
      for (const seal of [EARLIER, ...copiesOf(item)]) await texts.deleteItemAsync(item, seal);
    },
  };
}
