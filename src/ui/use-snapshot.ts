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
 * Renders the component again only when the selected part of the snapshot changes: for controllers that change with
 * every keystroke. `select` must return a part as it is: a new object would count as a change each time.
 */
export function useSnapshotPart<Snapshot, Part>(
  { subscribe, getSnapshot }: Watched<Snapshot>,
  select: (snapshot: Snapshot) => Part,
): Part {
  const getPart = () => select(getSnapshot());
  return useSyncExternalStore(subscribe, getPart, getPart);
}

/**
 * The snapshot from before the work that is under way, with the message of that work. A request is in the journal while
 * it is still being sent, and the screen would already call it unconfirmed. Use this only in screens that end with
 * their lease: the old snapshot stays when the controller is cleared.
 */
export function useSettledSnapshot<Snapshot extends { busy: boolean; message: string }>(
  watched: Watched<Snapshot>,
): Snapshot {
  const now = useSnapshot(watched);
  const [settled, setSettled] = useState(now);
  if (!now.busy && now !== settled) setSettled(now);
  return now.busy ? { ...settled, busy: true, message: now.message } : now;
}
