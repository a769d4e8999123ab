import type { Network } from "./ports";

export const network: Network = {
  // A browser that says it is online may be wrong.
  isOffline: async () => !navigator.onLine,
  onConnect(listener) {
    const subscribed = () => listener();
    window.addEventListener("online", subscribed);
    return () => window.removeEventListener("online", subscribed);
  },
};
