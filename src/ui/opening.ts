import { createGeneration } from "../basics/generation";
import { createObservable } from "../basics/observable";
import { PassingFailure } from "../basics/passing-failure";
import type { AppEvents } from "../platform/ports";

export interface OpeningSnapshot {
  readonly isOpened: boolean;
  readonly isOpening: boolean;
  /** Why the opening failed, or empty. It isn't tried again on this screen, only on another one. */
  readonly failure: string;
}

export interface OpeningSteps {
  /** Opens all, and stops where `isStillHere` says that the user has left. Answers whether all is open now. */
  open(isStillHere: () => boolean): Promise<boolean>;
  /** The sentence that the user reads after any failure: its cause is no help to them. */
  failure: string;
  /** With it, the opening also breaks off when the user leaves the app, and not only when they leave the screen. */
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
  /** Breaks off the run that is under way, without a message. */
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
    // If the user has come back before the broken-off run ended, the next one begins here.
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
    /** Called when the screen gains focus. Call the returned function when the screen loses it. */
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
