import { createAppState } from "./app-state";
import type { AppEvents } from "./ports";

const appState = createAppState({
  read: () => (document.visibilityState === "visible" ? "foreground" : "background"),
  onChange(listener) {
    document.addEventListener("visibilitychange", listener);
    return () => document.removeEventListener("visibilitychange", listener);
  },
});

/** Used by the file chooser: see `hold` in `createAppState`. */
export const holdAppState = appState.hold;

const backListeners: (() => boolean)[] = [];

export const appEvents: AppEvents = {
  state: appState.state,
  onStateChange: appState.onStateChange,
  onBack(listener) {
    // A wrapper of its own for each subscription: the same function may subscribe twice.
    const subscribed = () => listener();
    if (backListeners.push(subscribed) === 1) window.addEventListener("keyup", pressBack);
    return () => {
      const place = backListeners.indexOf(subscribed);
      if (place >= 0) backListeners.splice(place, 1);
      if (backListeners.length === 0) window.removeEventListener("keyup", pressBack);
    };
  },
};

/** Escape is the phone's back button. Open dialogs and sheets take it first, before it gets here. */
function pressBack(event: KeyboardEvent) {
  if (event.key !== "Escape" || event.isComposing) return;
  backListeners.toReversed().some((listener) => listener());
}
