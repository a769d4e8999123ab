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

/** Each copy has a phone's key to itself: a failed write can destroy all texts under the same key. */
const copiesOf = (item: string): readonly Seal[] => [
  { keychainService: `${item}.first-copy` },
  { keychainService: `${item}.second-copy` },
];
/** Earlier releases kept the only copy here, all under one phone's key. It is read and deleted, and never written. */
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
 * Keeps each text twice, under two keys of the phone. When the key store doesn't find a key for the moment,
 * the package takes the key for gone: on reading it deletes the text, and on writing it makes a new key, by
 * which all texts under the old one are lost. So the key store first has to pass a trial, and a lost copy is
 * made again from another.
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

  /** Writes the copies that are missing. If that fails, the next start tries again. */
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
