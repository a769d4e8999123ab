import { useFocusEffect } from "expo-router";
import {
  createContext,
  use,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useState,
  type ReactNode,
} from "react";
import { Snackbar } from "react-native-paper";
import { createObservable } from "../basics/observable";
import { appEvents } from "../platform/app-events";
import { dialogs } from "../platform/dialogs";
import { useSnapshot, type Watched } from "./use-snapshot";

/** "busy" while something is saved that must end first, "unsaved" while leaving would lose entries. */
export type HomeFlagKind = "busy" | "unsaved";

/** What the press of a back button does here; nothing when this component has no way back to offer. */
export type BackStep = () => (() => void) | null | undefined;

export const DISCARD_TITLE = "Discard this entry?";
export const DISCARD_TEXT = "What you typed here is not saved.";
export const BUSY_NOTICE = "Saving… please wait";

/**
 * The home route holds a whole workspace: tabs, views within them and forms. Inside this provider the
 * phone's back button goes back through those, one at a time, before it leaves the route.
 */
export function HomeBackProvider({ children }: { children: ReactNode }) {
  const [home] = useState(createHomeBack);
  const [showsNotice, setShowsNotice] = useState(false);

  const pressBack = useCallback(() => {
    if (home.isBusy.getSnapshot()) {
      setShowsNotice(true);
      return true;
    }
    const next = home.nextStep();
    if (next?.keepsEntries) next.handler();
    else if (next) home.guard(next.handler);
    return next !== undefined;
  }, [home]);

  // A screen that was opened above this one has a back button of its own.
  useFocusEffect(useCallback(() => appEvents.onBack(pressBack), [pressBack]));

  return (
    <HomeBack value={home}>
      {children}
      <Snackbar visible={showsNotice} duration={2500} onDismiss={() => setShowsNotice(false)}>
        {BUSY_NOTICE}
      </Snackbar>
    </HomeBack>
  );
}

/**
 * Offers a way back while the component is shown. Of several, the one with the largest depth is taken. Where entries
 * could be lost the user is asked first, unless this step keeps them all.
 */
export function useHomeBack(depth: number, step: BackStep, { keepsEntries = false } = {}): void {
  const home = use(HomeBack);
  const latestStep = useEffectEvent(step);
  useEffect(
    () => home?.addStep({ depth, keepsEntries, step: () => latestStep() }),
    [home, depth, keepsEntries],
  );
}

/** Raises a flag of the component's own while it is shown and `on` holds. */
export function useHomeFlag(kind: HomeFlagKind, on: boolean): void {
  const home = use(HomeBack);
  // A layout effect: the flag must be up before the next press.
  useLayoutEffect(() => (on ? home?.raise(kind) : undefined), [home, kind, on]);
}

/** Whether anything in the home is being saved. */
export function useHomeBusy(): boolean {
  return useSnapshot(use(HomeBack)?.isBusy ?? NEVER_BUSY);
}

/** For a move within the home: runs the action at once, or when the user agrees to lose what was typed. */
export function useHomeGuard(): (action: () => void) => void {
  return use(HomeBack)?.guard ?? runAtOnce;
}

export function confirmDiscard(action: () => void): void {
  dialogs.show(DISCARD_TITLE, DISCARD_TEXT, [
    { label: "Keep editing" },
    { label: "Discard", onPress: action, destructive: true },
  ]);
}

const HomeBack = createContext<ReturnType<typeof createHomeBack> | undefined>(undefined);
const NEVER_BUSY: Watched<boolean> = { getSnapshot: () => false, subscribe: () => () => {} };
const runAtOnce = (action: () => void) => action();

interface OfferedStep {
  depth: number;
  keepsEntries: boolean;
  step: BackStep;
}

function createHomeBack() {
  const steps = new Set<OfferedStep>();
  const raised = { busy: new Set<symbol>(), unsaved: new Set<symbol>() };
  const isBusy = createObservable(false);

  function tellWhetherBusy() {
    const busy = raised.busy.size > 0;
    if (busy !== isBusy.get()) isBusy.set(busy);
  }

  return {
    isBusy: { getSnapshot: isBusy.get, subscribe: isBusy.subscribe },
    addStep(entry: OfferedStep) {
      steps.add(entry);
      return () => void steps.delete(entry);
    },
    raise(kind: HomeFlagKind) {
      const token = Symbol(kind);
      raised[kind].add(token);
      tellWhetherBusy();
      return () => {
        raised[kind].delete(token);
        tellWhetherBusy();
      };
    },
    nextStep() {
      const deepestFirst = Array.from(steps).sort((a, b) => b.depth - a.depth);
      for (const { step, keepsEntries } of deepestFirst) {
        const handler = step();
        if (handler) return { handler, keepsEntries };
      }
      return undefined;
    },
    guard(action: () => void) {
      if (raised.unsaved.size > 0) confirmDiscard(action);
      else action();
    },
  };
}
