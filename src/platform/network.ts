import {
  addNetworkStateListener,
  getNetworkStateAsync,
  NetworkStateType,
  type NetworkState,
} from "expo-network";
import { AppState, Platform } from "react-native";
import type { Network } from "./ports";

const ANDROID_10 = 29;
/** How long a phone may take to give an app that is back its connection. */
const RETURN_MS = 1000;

const listeners = new Set<(state: NetworkState) => void>();
/** Asked right after a loss, a phone still names the connection that went: what it told counts until it tells more. */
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
 * A phone that saves power or data takes the connection from an app that is away, and doesn't tell it when it gives it
 * back. So a loss counts no longer than until the return.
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
 * "Unknown" is also what a phone says that failed to look, so only "none" is certain. Before Android 10 a phone has
 * no other word for it, but does say whether it reaches anything.
 */
function isNone({ type, isInternetReachable }: NetworkState): boolean {
  if (type === NetworkStateType.UNKNOWN && Number(Platform.Version) < ANDROID_10) return !isInternetReachable;
  return type === NetworkStateType.NONE;
}
