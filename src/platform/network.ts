import {
  addNetworkStateListener,
  getNetworkStateAsync,
  NetworkStateType,
  type NetworkState,
} from "expo-network";
import { AppState, Platform } from "react-native";
import type { Network } from "./ports";

const ANDROID_10 = 29;
/** How long a phone may take to connect an app that has come back to the foreground. */
const RETURN_MS = 1000;

const listeners = new Set<(state: NetworkState) => void>();
/** True after the phone has reported a loss: asked right then, it would still name the connection that went. */
let isLost = false;
let timer: ReturnType<typeof setTimeout> | undefined;

function tellListeners(state: NetworkState) {
  for (const listener of Array.from(listeners)) listener(state);
}

addNetworkStateListener((state) => {
  clearTimeout(timer);
  isLost = isNone(state);
  tellListeners(state);
});

/**
 * A phone that saves power or data disconnects an app in the background, and doesn't report the new
 * connection on its return. So a loss is forgotten then, and the phone is asked again.
 */
AppState.addEventListener("change", (state) => {
  clearTimeout(timer);
  if (state !== "active" || !isLost) return;
  isLost = false;
  timer = setTimeout(() => void getNetworkStateAsync().then(tellListeners, () => {}), RETURN_MS);
});

export const network: Network = {
  isOffline: async () => isLost || getNetworkStateAsync().then(isNone, () => false),
  onChange(listener) {
    let connection: NetworkStateType | undefined;
    // The phone tells of every change of the signal's strength too.
    function subscribed(state: NetworkState) {
      const isOffline = isNone(state);
      const found = isOffline ? NetworkStateType.NONE : state.type;
      if (found === connection) return;
      connection = found;
      listener(isOffline);
    }
    listeners.add(subscribed);
    return () => listeners.delete(subscribed);
  },
};

/**
 * A phone also says "unknown" when it failed to look, so only "none" is certain. Before Android 10 it says
 * "unknown" for "none", too, but tells whether the internet can be reached.
 */
function isNone({ type, isInternetReachable }: NetworkState): boolean {
  if (type === NetworkStateType.UNKNOWN && Number(Platform.Version) < ANDROID_10) return !isInternetReachable;
  return type === NetworkStateType.NONE;
}
