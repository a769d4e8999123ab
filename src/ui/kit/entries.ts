import { createObservable } from "../../basics/observable";
import type { Watched } from "../use-snapshot";

/**
 * What is being entered in a form. The form's screen keeps it, and each field watches its own entry: a keystroke draws
 * that field alone.
 */
export interface Entries<Draft extends object> extends Watched<Draft> {
  change(patch: Partial<Draft>): void;
}

/** Entries that the screen itself keeps, without a controller. */
export function createEntries<Draft extends object>(empty: Draft): Entries<Draft> {
  const { get, set, subscribe } = createObservable(empty);
  return { getSnapshot: get, subscribe, change: (patch) => set({ ...get(), ...patch }) };
}

interface DraftKeeper extends Watched<{ readonly draft: object | null }> {
  change(patch: object): unknown;
}

/**
 * The draft that a controller keeps. After it was sent or given up the controller has none, but its form is still drawn
 * for a moment: it then shows the draft that it was opened with.
 */
export function entriesOf<Draft extends object>(controller: DraftKeeper, draft: Draft): Entries<Draft> {
  const { getSnapshot, subscribe, change } = controller;
  return {
    getSnapshot: () => (getSnapshot().draft ?? draft) as Draft,
    subscribe,
    change: (patch) => void change(patch),
  };
}

/**
 * The same entries, but each change also sets those of `reset`: a tick is cleared when what it confirmed has changed.
 */
export function resetting<Draft extends object>(
  entries: Entries<Draft>,
  reset: Partial<Draft>,
): Entries<Draft> {
  return { ...entries, change: (patch) => entries.change({ ...reset, ...patch }) };
}
