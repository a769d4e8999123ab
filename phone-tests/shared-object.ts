type Listener = (...facts: unknown[]) => void;

/** The base of whatever a native module hands to the app: it can be listened to, and given back. */
export class SharedObject {
  private readonly listeners = new Map<string, Set<Listener>>();

  addListener(event: string, listener: Listener) {
    this.listeners.set(event, (this.listeners.get(event) ?? new Set()).add(listener));
    return { remove: () => this.removeListener(event, listener) };
  }
  removeListener(event: string, listener: Listener) {
    this.listeners.get(event)?.delete(listener);
  }
  removeAllListeners(event: string) {
    this.listeners.delete(event);
  }
  emit(event: string, ...facts: unknown[]) {
    for (const listener of Array.from(this.listeners.get(event) ?? [])) listener(...facts);
  }
  release() {}
}
