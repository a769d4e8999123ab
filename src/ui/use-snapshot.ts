import { useState, useSyncExternalStore } from "react";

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

/**
 * The snapshot as it was when the controller last had nothing under way, with what it says of its work now.
 * What is being sent is kept already: a screen must not call it unconfirmed yet. For a screen that ends
 * with its lease, as this outlasts a controller that was cleared.
 */
export function useSettledSnapshot<Snapshot extends { busy: boolean; message: string }>(
  watched: Watched<Snapshot>,
): Snapshot {
  const now = useSnapshot(watched);
  const [settled, setSettled] = useState(now);
  if (!now.busy && now !== settled) setSettled(now);
  return now.busy ? { ...settled, busy: true, message: now.message } : now;
}
