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

export const appEvents: AppEvents = {
  state: appState.state,
  onStateChange: appState.onStateChange,
  onBack(listener) {
    const subscription = BackHandler.addEventListener("hardwareBackPress", listener);
    return () => subscription.remove();
  },
};
