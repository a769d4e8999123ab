/*
 * Holds two flags in one observable, which callers read with `getSnapshot` or follow with
 * `subscribe`.
 */
import { createObservable } from "../basics/observable";

export interface WorkspaceState {
  readonly foreground: boolean;
  readonly online: boolean;
}

export interface WorkspaceAvailability {
  getSnapshot(): WorkspaceState;
  subscribe(listener: () => void): () => void;
  set(state: WorkspaceState): void;
}

/** Whether the workspace is in front of the user, and within reach of the network. */
export function createWorkspaceAvailability(
  initial: WorkspaceState = { foreground: false, online: false },
): WorkspaceAvailability {
  // Copied, so that a later change to the caller's object cannot alter the state unnoticed.
  const state = createObservable<WorkspaceState>({ ...initial });
  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    set({ foreground, online }) {
      const current = state.get();
      // Repeating the same two flags never reaches the observable; one differing flag replaces
      // both.
      if (foreground !== current.foreground || online !== current.online) state.set({ foreground, online });
    },
  };
}
