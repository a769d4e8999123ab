import { createContext, use, useEffect, useState, type ReactNode } from "react";
import type { CompanySessionLease } from "../session/company-session";
import type { Watched } from "./use-snapshot";

type LeaseSource = Pick<Watched<CompanySessionLease | null>, "getSnapshot">;

export type UnfinishedWork = ReturnType<typeof createUnfinishedWork>;
type OpenWork = ReturnType<UnfinishedWork["open"]>;

/**
 * Carries what the office is entering from one lease to the next: a lease lasts an hour at most, and ends
 * whenever the app is left. These are entries and nothing more. What was read, reviewed or confirmed ends
 * with its lease, and nobody else finds them, nor the same person in another role or company.
 */
export function createUnfinishedWork() {
  let owner = "";
  const places = new Map<string, unknown>();
  const entries = new Map<string, unknown>();
  /** Something was typed or chosen that its user would miss. */
  let hasEntries = false;

  function forget() {
    entries.clear();
    hasEntries = false;
  }

  return {
    /** For the workspace of a new lease. Where nothing is left unfinished, it begins as every workspace does. */
    open(session: LeaseSource, lease: CompanySessionLease, startsElsewhere: boolean) {
      const { userId, companyId, role, aal } = lease;
      const member = [userId, companyId, role, aal].join("/");
      if (!hasEntries || startsElsewhere || member !== owner) {
        places.clear();
        forget();
      }
      owner = member;
      /** What goes away once the lease has ended was not closed by its user. */
      const isCurrent = () => session.getSnapshot() === lease;

      return {
        places: places as ReadonlyMap<string, unknown>,
        entries: entries as ReadonlyMap<string, unknown>,
        isCurrent,
        arrive: (place: string, value: unknown) => void places.set(place, value),
        /** Whoever goes elsewhere has saved what they entered, or given it up. */
        leave(place: string) {
          if (!isCurrent()) return;
          places.delete(place);
          forget();
        },
        enter(name: string, value: unknown, isTouched: boolean) {
          entries.set(name, value);
          hasEntries ||= isTouched;
        },
        forget,
      };
    },
  };
}

const Open = createContext<OpenWork | null>(null);

export interface WorkOfLeaseProps {
  unfinished: UnfinishedWork;
  session: LeaseSource;
  lease: CompanySessionLease;
  startsElsewhere: boolean;
  children: ReactNode;
}

/** Stands around the workspace of one lease, whose id is its key. Without it, the states below are plain ones. */
export function WorkOfLease({ unfinished, session, lease, startsElsewhere, children }: WorkOfLeaseProps) {
  const [work] = useState(() => unfinished.open(session, lease, startsElsewhere));
  return <Open value={work}>{children}</Open>;
}

/** State that says where the user is. */
export function usePlace<Value>(name: string, initial: Value) {
  const work = use(Open);
  const state = useKept(work?.places, name, initial);
  const [value] = state;
  useEffect(() => {
    work?.arrive(name, value);
    return () => work?.leave(name);
  }, [work, name, value]);
  return state;
}

/** State that the user enters. The name says of which record and version, where there is one. */
export function useEntry<Value>(name: string, initial: Value | (() => Value)) {
  const work = use(Open);
  const state = useKept(work?.entries, name, initial);
  const [value] = state;
  const [first] = useState(() => value);
  useEffect(() => work?.enter(name, value, value !== first), [work, name, value, first]);
  return state;
}

function useKept<Value>(
  kept: ReadonlyMap<string, unknown> | undefined,
  name: string,
  initial: Value | (() => Value),
) {
  return useState<Value>(kept?.has(name) ? () => kept.get(name) as Value : initial);
}

interface DraftKeeper extends Watched<{ readonly draft: object | null }> {
  change(patch: object): unknown;
}

/**
 * For entries that a controller holds, and gives up when its lease ends. Returns what enters them again, once
 * its form is open.
 */
export function useDraftEntries(name: string, controller: DraftKeeper): () => void {
  const work = use(Open);
  const [earlier] = useState(() => work?.entries.get(name) as { readonly kind: string } | undefined);
  useEffect(() => {
    let empty: object | null = null;
    return controller.subscribe(() => {
      if (!work?.isCurrent()) return;
      const { draft } = controller.getSnapshot();
      // What is being sent is no entry any more: nobody must find it again, and send it twice.
      if (empty && !draft) work.forget();
      if (!empty || !draft) empty = draft;
      else if (draft !== empty) work.enter(name, draft, true);
    });
  }, [work, name, controller]);

  return () => {
    if (!earlier) return;
    const { kind: _, ...entered } = earlier;
    controller.change(entered);
  };
}
