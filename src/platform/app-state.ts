import { systemTimers, type TimerPorts } from "../basics/expiry-timer";
import type { AppEvents, AppState } from "./ports";

/** How long a phone may take to bring the app back after its own prompt has closed. */
const RETURN_MS = 1000;

export interface AppStateSource {
  read(): AppState;
  /** Returns what ends the listening. */
  onChange(listener: () => void): () => void;
}

export interface AppStateEvents extends Pick<AppEvents, "state" | "onStateChange"> {
  /**
   * While the work runs, the app counts as being in the given state, whatever the device says. The
   * app's own lock prompt may send it to the background, although nobody has left it; a browser's
   * file chooser leaves the page where it is, although somebody is elsewhere.
   */
  hold<Result>(as: AppState, work: () => Promise<Result>): Promise<Result>;
}

export function createAppState(source: AppStateSource, timers: TimerPorts = systemTimers): AppStateEvents {
  const held: { as: AppState }[] = [];
  const listeners = new Set<() => void>();
  const state = () => held.at(-1)?.as ?? source.read();

  function tellListeners() {
    for (const listener of Array.from(listeners)) listener();
  }

  /** After the work the app gets a moment to come back to the foreground. If it takes longer, its user has left it. */
  function release(hold: { as: AppState }) {
    const closedAt = timers.now();
    const stopListening = source.onChange(() => source.read() === "foreground" && end());
    const timer = timers.setTimer(end, RETURN_MS);
    if (source.read() === "foreground") end();

    function end() {
      stopListening();
      timers.clearTimer(timer);
      // Timers stand still in the background, so the clock tells how long the app was away.
      if (timers.now() - closedAt >= RETURN_MS) {
        hold.as = "background";
        tellListeners();
      }
      held.splice(held.indexOf(hold), 1);
      tellListeners();
    }
  }

  return {
    state,
    onStateChange(listener) {
      let told = state();
      const tell = () => {
        if (state() === told) return;
        told = state();
        listener(told);
      };
      const stopListening = source.onChange(tell);
      listeners.add(tell);
      return () => {
        stopListening();
        listeners.delete(tell);
      };
    },
    async hold(as, work) {
      const hold = { as };
      held.push(hold);
      tellListeners();
      try {
        return await work();
      } finally {
        release(hold);
      }
    },
  };
}
