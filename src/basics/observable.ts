export interface Observable<Snapshot> {
  /** The same object until something changes. */
  get(): Snapshot;
  /** Freezes the snapshot and calls every listener, also when the snapshot is the one it already has. */
  set(snapshot: Snapshot): void;
  subscribe(listener: () => void): () => void;
}

/** What a controller shows its screens: one frozen snapshot, and listeners called in the order they came. */
export function createObservable<Snapshot>(initial: Snapshot): Observable<Snapshot> {
  let snapshot = Object.freeze(initial);
  const listeners = new Map<symbol, () => void>();

  return {
    get: () => snapshot,
    set(next) {
      snapshot = Object.freeze(next);
      // A copy: a listener may subscribe again while it is called.
      const told = Array.from(listeners.values());
      for (const listener of told) listener();
    },
    subscribe(listener) {
      // A key of its own for each subscription: the same function may subscribe twice.
      const key = Symbol("listener");
      listeners.set(key, listener);
      return () => void listeners.delete(key);
    },
  };
}
