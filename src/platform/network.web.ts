import type { Network } from "./ports";

const CHANGES = ["online", "offline"] as const;

export const network: Network = {
  // A browser that says it is online may be wrong.
  isOffline: async () => !navigator.onLine,
  onChange(listener) {
    const subscribed = () => listener(!navigator.onLine);
    for (const change of CHANGES) window.addEventListener(change, subscribed);
    return () => {
      for (const change of CHANGES) window.removeEventListener(change, subscribed);
    };
  },
};
