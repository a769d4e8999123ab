import { getNetworkStateAsync, NetworkStateType } from "expo-network";
import type { Network } from "./ports";

// Only "none" is certain: "unknown" is also what a phone says that failed to look.
export const network: Network = {
  isOffline: () =>
    getNetworkStateAsync().then(
      ({ type }) => type === NetworkStateType.NONE,
      () => false,
    ),
};
