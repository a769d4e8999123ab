import { useSyncExternalStore } from "react";

export interface Watched<Snapshot> {
  getSnapshot(): Snapshot;
  subscribe(listener: () => void): () => void;
}

/** Renders the component again whenever the controller has a new snapshot. */
export function useSnapshot<Snapshot>(watched: Watched<Snapshot>): Snapshot {
  return useSyncExternalStore(watched.subscribe, watched.getSnapshot, watched.getSnapshot);
}
