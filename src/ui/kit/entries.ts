import { createObservable } from "../../basics/observable";
import type { Watched } from "../use-snapshot";

/**
 * What is being entered in a form. Whoever shows the form keeps it, and each field reads its own entry: a
 * keystroke draws that field alone.
 */
export interface Entries<Draft extends object> extends Watched<Draft> {
  change(patch: Partial<Draft>): void;
}

/** Entries that a screen keeps by itself, changed as they come. */
export function createEntries<Draft extends object>(empty: Draft): Entries<Draft> {
  const { get, set, subscribe } = createObservable(empty);
  return { getSnapshot: get, subscribe, change: (patch) => set({ ...get(), ...patch }) };
}

interface DraftKeeper extends Watched<{ readonly draft: object | null }> {
  change(patch: object): unknown;
}

/**
 * The draft that a controller keeps. Once it was sent or given up, its form is still there for a moment, and
 * shows the draft that it was opened with.
 */
export function entriesOf<Draft extends object>(controller: DraftKeeper, draft: Draft): Entries<Draft> {
  const { getSnapshot, subscribe, change } = controller;
  return {
    getSnapshot: () => (getSnapshot().draft ?? draft) as Draft,
    subscribe,
    change: (patch) => void change(patch),
  };
}

/** The same entries, of which each change also sets these. A tick holds only for what it was set under. */
export function resetting<Draft extends object>(
  entries: Entries<Draft>,
  reset: Partial<Draft>,
): Entries<Draft> {
  return { ...entries, change: (patch) => entries.change({ ...reset, ...patch }) };
}
