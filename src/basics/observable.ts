export interface Observable<Snapshot> {
  /** The same object until something changes. */
  get(): Snapshot;
  /** Freezes the snapshot and calls every listener, also when the snapshot is the one it already has. */
  set(snapshot: Snapshot): void;
  /** A listener that is added twice is called once. Returns a function that removes it. */
  subscribe(listener: () => void): () => void;
}

/** What a controller shows its screens: one frozen snapshot, and listeners called in the order they came. */
export function createObservable<Snapshot>(initial: Snapshot): Observable<Snapshot> {
  let snapshot = Object.freeze(initial);
  const listeners = new Set<() => void>();

  return {
    get: () => snapshot,
    set(next) {
      snapshot = Object.freeze(next);
      // A copy: a listener may subscribe again while it is called.
      for (const listener of Array.from(listeners)) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
