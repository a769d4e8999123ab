import type { SetupKind, SetupRecord } from "../../../field-protocol/dispatch/setup-records";

/** What is open in dispatch: a list, or one form. */
export type DispatchView =
  | { readonly kind: "home" | "catalogue" }
  /**
   * The form proposes `workDate`, or else today. `like` is the id of another trip whose entries and day it begins with.
   */
  | { readonly kind: "new-trip"; readonly workDate?: string; readonly like?: string }
  /** Without `record`, the form makes a new one. */
  | { readonly kind: "setup"; readonly setupKind: SetupKind; readonly record?: SetupRecord }
  | { readonly kind: "trip"; readonly id: string };

export const HOME: DispatchView = { kind: "home" };
export const isForm = ({ kind }: DispatchView) => kind !== "home" && kind !== "catalogue";

/** What each list of dispatch is given. */
export interface DispatchListProps {
  busy: boolean;
  open(view: DispatchView): void;
}
