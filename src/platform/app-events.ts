import { AppState, BackHandler } from "react-native";
import { createAppState } from "./app-state";
import type { AppEvents } from "./ports";

const appState = createAppState({
  read: () => (AppState.currentState === "active" ? "foreground" : "background"),
  onChange(listener) {
    const subscription = AppState.addEventListener("change", listener);
    return () => subscription.remove();
  },
});

/** For the platform's own services: see `createAppState`. */
export const holdAppState = appState.hold;

/** How long what has closed may take to answer, once the app is back. */
const ANSWER_MS = 1000;

/**
 * Waits for the answer of whatever has come before the app, but no longer than until the app has been back for a
 * moment. True when there was one.
 */
export function isAnswered(answer: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const returns = AppState.addEventListener("change", (state) => {
      clearTimeout(timer);
      if (state === "active") timer = setTimeout(end, ANSWER_MS, false);
    });
    function end(hasAnswer: boolean) {
      returns.remove();
      clearTimeout(timer);
      resolve(hasAnswer);
    }
    answer.then(
      () => end(true),
      () => end(true),
    );
  });
}

export const appEvents: AppEvents = {
  state: appState.state,
  onStateChange: appState.onStateChange,
  onBack(listener) {
    const subscription = BackHandler.addEventListener("hardwareBackPress", listener);
    return () => subscription.remove();
  },
};
