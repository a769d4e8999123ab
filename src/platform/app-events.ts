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

/** Used by the camera, the file chooser and the lock prompt: see `hold` in `createAppState`. */
export const holdAppState = appState.hold;

/** How long a camera, chooser or lock prompt may take to answer after the app is back in front. */
const ANSWER_MS = 1000;

/**
 * Waits for the answer of a camera, chooser or lock prompt that covers the app. False when the app has been
 * back in front for a moment and no answer came.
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
