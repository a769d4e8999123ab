import { isOpen, isReady } from "../../../kept-saves/save-workflow";
import type { SessionTripBinding } from "../../../trips/session-binding";
import type { TripWorkflow } from "../../../trips/workflow";
import { createRecordPages } from "../record-pages";

export type TripReader = ReturnType<typeof createTripReader>;

/** The company's trips, and the one save of them that is under way. */
export function createTripReader({ controller, list }: Pick<SessionTripBinding, "controller" | "list">) {
  const pages = createRecordPages({
    controller,
    kind: "trip" as const,
    list: (_, afterId) => list(afterId),
    failure: "Unable to load company trips. Check your connection and company access, then reopen.",
  });
  return {
    ...pages,
    reconcile: controller.reconcile,
    lock: controller.lock,
    /** Makes room for the next save, once this one is confirmed. */
    async finish() {
      const { flow, status } = pages.getSnapshot();
      if (flow.kind !== "confirmed" || status === "loading") return;
      await controller.next();
      if (controller.getSnapshot().kind === "ready") await pages.reload();
    },
  };
}

/** What every form over the trips works with. */
export interface TripFormOptions {
  reader: TripReader;
  controller: TripWorkflow;
  newId(): string;
}

/** Whether a form over a listed trip can be opened, changed and saved now. */
export function isUsable({ getSnapshot }: Pick<TripReader, "getSnapshot">): boolean {
  const { flow, status } = getSnapshot();
  return status === "loaded" && isReady(flow);
}

/**
 * Calls `end` when a form has to go: its save was settled and cleared, or the trips were closed. The form of a listed
 * trip also goes when another page is read. During a save every form stays.
 */
export function whenFormEnds(reader: TripReader, end: () => void, { isListed = true } = {}): void {
  let wasKept = false;
  reader.subscribe(() => {
    const { flow, status } = reader.getSnapshot();
    const isKept = flow.entry !== null;
    const hasNoPage = isListed && status !== "loaded";
    if (!isKept && (wasKept || hasNoPage || !isOpen(flow))) end();
    wasKept = isKept;
  });
}
