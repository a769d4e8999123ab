import type { AppEvents } from "../../platform/ports";
import type { FieldRuntime } from "./field-runtime";

/** The one field runtime of a run of the app. */
export interface FieldRuntimeOwner {
  readonly runtime: FieldRuntime;
  /** Set by the entry screen, once what the phone stores is ready and the sign-in was restored. */
  initialized: boolean;
  stop(): void;
}

export interface RuntimeOwnerPorts {
  /** Throws when the build lacks its company's settings. */
  open(): FieldRuntime;
  appEvents: Pick<AppEvents, "state" | "onStateChange">;
  isPreview: boolean;
}

/** Opens the runtime when it is first wanted, and locks it whenever the app leaves the foreground. */
export function createRuntimeOwner({ open, appEvents, isPreview }: RuntimeOwnerPorts) {
  let owner: FieldRuntimeOwner | null = null;
  const listeners = new Set<() => void>();

  function tellListeners() {
    for (const listener of Array.from(listeners)) listener();
  }

  function own(runtime: FieldRuntime): FieldRuntimeOwner {
    const { availability } = runtime;
    /** In a preview build, the user has a switch for being offline. */
    const follow = (foreground: boolean, online: boolean) =>
      availability.set({ foreground, online: isPreview ? online : foreground });

    follow(appEvents.state() === "foreground", true);
    const stopListening = appEvents.onStateChange((state) => {
      const isForeground = state === "foreground";
      // Locked before the availability changes, so that its listeners find everything hidden.
      if (!isForeground) runtime.lock();
      follow(isForeground, availability.getSnapshot().online);
    });
    return {
      runtime,
      initialized: false,
      stop() {
        stopListening();
        runtime.dispose();
      },
    };
  }

  return {
    /**
     * The one owner, made when it is first asked for. In a connected build only calls with `force` get it:
     * screens that merely show something of field work open nothing there.
     */
    fieldRuntimeOwner(force = false): FieldRuntimeOwner | null {
      if (!isPreview && !force) return null;
      if (!owner) {
        owner = own(open());
        // Listeners are called later: a screen may ask while it renders, and no other screen may change during that.
        queueMicrotask(tellListeners);
      }
      return owner;
    },
    /** The owner that is there; never makes one. */
    peekFieldRuntimeOwner: (): FieldRuntimeOwner | null => owner,
    /** Tells of every new owner, and of its end. Returns what removes the listener. */
    subscribeFieldRuntimeOwner(listener: () => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    resetFieldRuntimeOwner(): void {
      const ended = owner;
      owner = null;
      ended?.stop();
      tellListeners();
    },
  };
}
