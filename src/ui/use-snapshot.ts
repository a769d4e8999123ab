import { useSyncExternalStore } from "react";

export interface Watched<Snapshot> {
  getSnapshot(): Snapshot;
  subscribe(listener: () => void): () => void;
}

/** Renders the component again whenever the controller has a new snapshot. */
export function useSnapshot<Snapshot>(watched: Watched<Snapshot>): Snapshot {
  return useSyncExternalStore(watched.subscribe, watched.getSnapshot, watched.getSnapshot);
}

/**
 * Renders the component again only when this part of the snapshot is another one: for controllers that
 * change with every keystroke. `select` picks a part that is there; what it makes anew would be another
 * one every time.
 */
export function useSnapshotPart<Snapshot, Part>(
  { subscribe, getSnapshot }: Watched<Snapshot>,
  select: (snapshot: Snapshot) => Part,
): Part {
  const getPart = () => select(getSnapshot());
  return useSyncExternalStore(subscribe, getPart, getPart);
}
