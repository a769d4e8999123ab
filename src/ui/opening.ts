import { createGeneration } from "../basics/generation";
import { createObservable } from "../basics/observable";
import { PassingFailure } from "../basics/passing-failure";
import type { AppEvents } from "../platform/ports";

export interface OpeningSnapshot {
  readonly isOpened: boolean;
  readonly isOpening: boolean;
  /**
   * What to tell the user instead; empty for nothing. Once the opening has ended with it, only another screen tries
   * again.
   */
  readonly failure: string;
}

export interface OpeningSteps {
  /** Goes on only while the user is still here. Answers whether all is open now. */
  open(isStillHere: () => boolean): Promise<boolean>;
  /** The sentence for every failure: why is no help to the user. */
  failure: string;
  /** Without it, the user may leave the app meanwhile, though not the screen. */
  app?: Pick<AppEvents, "state" | "onStateChange">;
  startsByItself?: boolean;
  isOpened?: boolean;
}

const NOT_YET =
  "This phone does not let Pantrova open your saved work yet. Nothing has been deleted. Keep the app open: it goes on by itself. If that takes long, restart the phone.";

export type Opening = ReturnType<typeof createOpening>;

/** Opens what a workspace stores on this device, once, and only while somebody looks at its screen. */
export function createOpening(steps: OpeningSteps) {
  const { app = ALWAYS_THERE, startsByItself = false, isOpened: wasOpened = false } = steps;
  const state = createObservable<OpeningSnapshot>({ isOpened: wasOpened, isOpening: false, failure: "" });
  const visits = createGeneration();
  let isHere = () => false;

  const publish = (changes: Partial<OpeningSnapshot>) => state.set({ ...state.get(), ...changes });

  function arrive() {
    isHere = visits.next();
    if (startsByItself) void start();
  }
  /** Whatever runs now ends without a word. */
  const depart = () => void visits.next();

  async function start(): Promise<void> {
    const isStillHere = isHere;
    const { isOpened, isOpening, failure: earlierFailure } = state.get();
    if (isOpened || isOpening || earlierFailure !== "" || !isStillHere()) return;
    publish({ isOpening: true });
    let isDone = false;
    let failure = "";
    try {
      isDone = await openPatiently(isStillHere);
    } catch {
      if (isStillHere()) failure = steps.failure;
    }
    publish({ isOpening: false, isOpened: isDone, failure });
    // The user was away for a moment, and is back before this run has ended.
    if (startsByItself) void start();
  }

  /** A phone may give no access to its keys for minutes after its own start. */
  async function openPatiently(isStillHere: () => boolean): Promise<boolean> {
    try {
      return await steps.open(isStillHere);
    } catch (failure) {
      if (!(failure instanceof PassingFailure) || !isStillHere()) throw failure;
      publish({ failure: NOT_YET });
      return openPatiently(isStillHere);
    }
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
      };
    },
  };
}

const ALWAYS_THERE: NonNullable<OpeningSteps["app"]> = {
  state: () => "foreground",
  onStateChange: () => () => {},
};
