import {
  addNetworkStateListener,
  getNetworkStateAsync,
  NetworkStateType,
  type NetworkState,
} from "expo-network";
import { Platform } from "react-native";
import type { Network } from "./ports";

const ANDROID_10 = 29;

/** Asked right after a loss, a phone still names the connection that went: what it told counts until it tells more. */
let isLost = false;
addNetworkStateListener((state) => {
  isLost = isNone(state);
});

export const network: Network = {
  isOffline: async () => isLost || getNetworkStateAsync().then(isNone, () => false),
  onChange(listener) {
    let connection: NetworkStateType | undefined;
    // It tells of every change of the signal's strength too.
    const subscription = addNetworkStateListener((state) => {
      const isOffline = isNone(state);
      const found = isOffline ? NetworkStateType.NONE : state.type;
      if (found === connection) return;
      connection = found;
      listener(isOffline);
    });
    return () => subscription.remove();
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
