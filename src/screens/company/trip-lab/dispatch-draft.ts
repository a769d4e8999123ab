/*
 * Checks what has been entered for a new trip and turns it into a create request, and sends assign
 * and cancel requests for trips already listed. buildDispatch throws at the first fault it meets,
 * in the order choices, number of lines, then line by line, so the user reads one message at a
 * time. Ids come from the caller's newId.
 */
import { quantity } from "../../../trips/checks";
import type { TripListRecord } from "../../../trips/list";
import { MOST_LINES } from "../../../trips/rules";
import type { TripRequest } from "../../../trips/wire";
import type { TripWorkflow } from "../../../trips/workflow";
import { dispatchSamples } from "../../../workspaces/lab/dispatch-samples";

/** A new trip as it is being entered. What isn't chosen yet is empty. */
export interface DispatchDraft {
  readonly customerId: string;
  readonly siteId: string;
  readonly truckId: string;
  readonly lines: readonly DraftLine[];
}

export interface DraftLine {
  readonly materialId: string;
  readonly quantity: string;
}

export const BLANK_LINE: DraftLine = { materialId: "", quantity: "" };

export const blankDispatch = (): DispatchDraft => ({
  customerId: "",
  siteId: "",
  truckId: "",
  lines: [BLANK_LINE],
});

export const sitesOf = (customerId: string) =>
  dispatchSamples.sites.filter((site) => site.customerId === customerId);

export const materialOf = (materialId: string) =>
  dispatchSamples.materials.find(({ id }) => id === materialId);

/** The request that makes this trip, or an error that tells the user what to mend. */
export function buildDispatch(draft: DispatchDraft, newId: () => string): TripRequest {
  const { customerId, siteId, truckId } = draft;
  const { customers, trucks } = dispatchSamples;
  // The site is sought only among the customer's own, so a site that exists but belongs to another
  // customer is refused.
  const isPlanned =
    customers.some(({ id }) => id === customerId) &&
    sitesOf(customerId).some(({ id }) => id === siteId) &&
    trucks.some(({ id }) => id === truckId);
  if (!isPlanned) throw new Error("Choose a customer, matching site and truck.");
  if (draft.lines.length < 1 || draft.lines.length > MOST_LINES) {
    throw new Error("Add between 1 and 50 material lines.");
  }
  const lines = draft.lines.map((line, place) => {
    requireLoad(line, place + 1);
    return { id: newId(), ...line };
  });
  return {
    action: "create",
    command: { requestId: newId(), definition: { customerId, siteId, truckId, lines } },
  };
}

function requireLoad(line: DraftLine, number: number) {
  const material = materialOf(line.materialId);
  if (!material) throw new Error(`Choose material for line ${number}.`);
  try {
    // Called only for what it throws: the request carries the quantity as the text that was
    // entered.
    quantity(line.quantity, material.unit);
  } catch {
    const rule =
      material.unit === "piece"
        ? "Use positive whole pieces."
        : "Use positive numbers with up to 3 decimals.";
    throw new Error(`Check quantity on line ${number}. ${rule}`);
  }
}

/** What the card of a listed trip does. The trip must still be the one that the user sees. */
export function dispatchControls({ save }: Pick<TripWorkflow, "save">, newId: () => string) {
  // Each call makes a new requestId, so assigning twice sends two requests. save is taken out of
  // the workflow and called on its own, so it must work without its `this`.
  const seen = ({ id, version }: TripListRecord) => ({
    requestId: newId(),
    tripId: id,
    expectedVersion: version,
  });
  return {
    assign: (trip: TripListRecord, driverId: string | null) =>
      save({ action: "assign", command: { ...seen(trip), driverId } }),
    cancel: (trip: TripListRecord, reason: string) =>
      save({ action: "cancel", command: { ...seen(trip), reason } }),
  };
}
