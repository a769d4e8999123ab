import { useState } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { useHomeBack, useHomeGuard } from "../../../ui/home-back";
import type { MoneyPlace } from "../../money/next-steps/next-step";
import type { DispatchView } from "../dispatch/dispatch-view";
import type { OfficeTarget } from "./office-screens";

/** What is open over the pages: one thing at a time. */
export type Opened =
  | { readonly kind: "history" | "recovery" }
  /** `after` names the saved action that led to the form, so that each form is a new one, even of the same kind. */
  | (MoneyPlace & { readonly after?: string })
  | { readonly kind: "delivery"; readonly sourceId: string }
  | { readonly kind: "first-payment"; readonly row: FieldInboxRow };

/** Where a page starts: the planning of trips on one of its forms, the reports with those of earlier assignments. */
export type PageStart = DispatchView | "changed-reports";

export interface OfficePlacePorts {
  /** The label of the first page, from which the back button leaves the workspace. */
  firstPage: string;
  initial: OfficeTarget | null;
  /** Something is being saved: nobody goes anywhere. */
  isDisabled: boolean;
  /** Reads the reports anew. */
  refresh(): void;
}

const TABS = { review: "Review", money: "Money" } as const;

/** Where the user is in the office's workspace, and every way to somewhere else. */
export function useOfficePlace({ firstPage, initial, isDisabled, refresh }: OfficePlacePorts) {
  const startsAtTab = initial === "review" || initial === "money";
  const [page, setPage] = useState<string>(startsAtTab ? TABS[initial] : firstPage);
  const [start, setStart] = useState<PageStart>();
  const [opened, setOpened] = useState<Opened | null>(
    initial === null || startsAtTab ? null : { kind: initial },
  );
  const guard = useHomeGuard();

  function show(label: string, pageStart?: PageStart) {
    if (isDisabled) return;
    setStart(pageStart);
    setOpened(null);
    if (label === "Review" || label === "Today") refresh();
    setPage(label);
  }
  function close() {
    setOpened(null);
    refresh();
  }
  // The back button has asked already whether entries may be lost.
  useHomeBack(0, () => {
    if (opened) return close;
    return page === firstPage ? null : () => show(firstPage);
  });

  return {
    page,
    dispatchStart: start === "changed-reports" ? undefined : start,
    startsWithChanged: start === "changed-reports",
    opened,
    open: setOpened,
    close,
    /** Changes the page without a question: for a move that loses no entries. */
    setPage,
    goTo(label: string, pageStart?: PageStart) {
      if (!isDisabled) guard(() => show(label, pageStart));
    },
  };
}
