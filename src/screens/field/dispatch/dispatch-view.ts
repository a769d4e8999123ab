import type { SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";

/** What is open in dispatch: a list, or one form. */
export type DispatchView =
  | { readonly kind: "home" | "catalogue" }
  /**
   * For that day, until another is entered; by itself for today. It can begin as another trip, named by its id, and for
   * the same day.
   */
  | { readonly kind: "new-trip"; readonly workDate?: string; readonly like?: string }
  /** Without a record, a new one. */
  | { readonly kind: "setup"; readonly setupKind: SetupKind; readonly record?: SetupRecord }
  | { readonly kind: "trip"; readonly id: string };

export const HOME: DispatchView = { kind: "home" };
export const isForm = ({ kind }: DispatchView) => kind !== "home" && kind !== "catalogue";

/** What each list of dispatch is given. */
export interface DispatchListProps {
  busy: boolean;
  open(view: DispatchView): void;
}
