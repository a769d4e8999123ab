import { addNetworkStateListener, getNetworkStateAsync, NetworkStateType } from "expo-network";
import type { Network } from "./ports";

// Only "none" is certain: "unknown" is also what a phone says that failed to look.
export const network: Network = {
  isOffline: () =>
    getNetworkStateAsync().then(
      ({ type }) => type === NetworkStateType.NONE,
      () => false,
    ),
  onChange(listener) {
    let connection: NetworkStateType | undefined;
    // It tells of every change of the signal's strength too.
    const subscription = addNetworkStateListener(({ type }) => {
      const isNew = type !== connection;
      connection = type;
      if (isNew) listener();
    });
    return () => subscription.remove();
  },
};
