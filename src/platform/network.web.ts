import type { Network } from "./ports";

export const network: Network = {
  // A browser that says it is online may be wrong.
  isOffline: async () => !navigator.onLine,
};
