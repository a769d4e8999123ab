import { createObservable } from "../../basics/observable";
import { isRecord } from "../../basics/records";
import { createTurns } from "../../basics/turns";
import type { SecureStore } from "../../platform/ports";

/** What a user of one company has seen or put away. A missing flag is false. */
export interface GuideFlags {
  /** The app tour was closed. */
  readonly welcome?: boolean;
  /** Set and cleared together with `welcome`. */
  readonly tour?: boolean;
  /** The owner's "Get started" list was hidden or completed. */
  readonly checklist?: boolean;
  /** The owner does without office staff. */
  readonly office?: boolean;
}

const NONE: Required<GuideFlags> = { welcome: false, tour: false, checklist: false, office: false };

/** The flags of every user and company of this app run, each under the name of the item that keeps them. */
export function createGuideFlags(store: SecureStore) {
  const flagsByItem = createObservable<Readonly<Record<string, GuideFlags>>>({});
  const loadings = new Map<string, Promise<void>>();
  const inTurn = createTurns();

  function hold(item: string, flags: GuideFlags) {
    flagsByItem.set({ ...flagsByItem.get(), [item]: Object.freeze(flags) });
  }

  /** Reads the item, once in an app run. What was set before it was read stands. */
  function load(item: string): Promise<void> {
    const loading =
      loadings.get(item) ?? keptFlags(item).then((kept) => hold(item, { ...kept, ...flagsOf(item) }));
    loadings.set(item, loading);
    return loading;
  }

  async function keptFlags(item: string): Promise<GuideFlags> {
    try {
      const kept: unknown = JSON.parse((await store.get(item)) ?? "{}");
      const isSet = (flag: string) => isRecord(kept) && kept[flag] === true;
      return {
        welcome: isSet("welcome"),
        tour: isSet("tour"),
        checklist: isSet("checklist"),
        office: isSet("office"),
      };
    } catch {
      // The tour is shown once more: nothing worse than that.
      return NONE;
    }
  }

  const flagsOf = (item: string): GuideFlags | undefined => flagsByItem.get()[item];

  /** Writes go one after the other, so that the last one stays. Nobody waits for them, and a failed one is ignored. */
  function write(work: () => Promise<void>) {
    inTurn(work).catch(() => {});
  }

  return {
    subscribe: flagsByItem.subscribe,
    /** Undefined until they are loaded or set. */
    flagsOf,
    load,
    set(item: string, change: GuideFlags) {
      hold(item, { ...flagsOf(item), ...change });
      write(async () => {
        // The item is written whole: without reading it first, the other flags would be lost.
        await load(item);
        await store.set(item, JSON.stringify(flagsOf(item)));
      });
    },
    reset(item: string) {
      hold(item, NONE);
      write(() => store.delete(item));
    },
  };
}

/** Secure storage takes no other characters in a name. */
export function guideItem(userId: string, companyId: string): string {
  return `pantrova.guide.${userId}.${companyId}`.replace(/[^\w.-]/g, "_");
}
