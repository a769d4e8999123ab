import { createGeneration } from "../../../basics/generation";
import { createObservable } from "../../../basics/observable";
import type { FieldRuntimeOwner } from "../../../field/runtime/runtime-owner";
import type { AppEvents } from "../../../platform/ports";

export interface OpeningSnapshot {
  readonly isOpened: boolean;
  readonly isOpening: boolean;
  /** What to tell the user instead; empty for nothing. Only another screen tries again. */
  readonly failure: string;
}

export const NOT_OPENED =
  "This phone’s saved trips and photos could not be opened safely. Keep the app installed and contact support; nothing has been deleted.";

export type FieldOpening = ReturnType<typeof createFieldOpening>;

/**
 * Opens what the phone stores and the sign-in, once in an app run, and only while somebody looks at it. On
 * the home screen that begins by itself.
 */
export function createFieldOpening(
  owner: FieldRuntimeOwner,
  home: boolean,
  app: Pick<AppEvents, "state" | "onStateChange">,
) {
  const { runtime } = owner;
  const state = createObservable<OpeningSnapshot>({
    isOpened: owner.initialized,
    isOpening: false,
    failure: "",
  });
  const visits = createGeneration();
  let isHere = () => false;

  const publish = (changes: Partial<OpeningSnapshot>) => state.set({ ...state.get(), ...changes });

  function arrive() {
    isHere = visits.next();
    if (home) void start();
  }
  /** Whatever runs now ends without a word. */
  const depart = () => void visits.next();

  async function start(): Promise<void> {
    const isStillHere = isHere;
    const { isOpened, isOpening, failure } = state.get();
    if (isOpened || isOpening || failure !== "" || !isStillHere()) return;
    if (owner.initialized) {
      publish({ isOpened: true });
      return;
    }
    publish({ isOpening: true });
    try {
      await runtime.initialize();
      if (isStillHere()) await runtime.account.restore();
      if (isStillHere()) owner.initialized = true;
    } catch {
      if (isStillHere()) publish({ failure: NOT_OPENED });
    }
    publish({ isOpening: false, isOpened: owner.initialized });
    // The user was away for a moment, and is back before this run has ended.
    if (home) void start();
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    start,
    /** Begins with the screen's focus. Returns what ends with it. */
    visit() {
      const follow = () => (app.state() === "foreground" ? arrive() : depart());
      follow();
      const stopListening = app.onStateChange(follow);
      return () => {
        stopListening();
        depart();
        runtime.leaveField();
      };
    },
  };
}
