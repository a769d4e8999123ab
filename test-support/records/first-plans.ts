/*
 * Builds the ordered dispatch requests for a first plan: four setup saves, then a trip that names
 * the saved records, then its assignment to the driver. The versions depend on that order: a save
 * expects version 0, while the trip refers to its records at version 1 and the assignment expects
 * the trip at version 1.
 */
import type { DispatchCommand } from "../../src/field-protocol/dispatch/commands";
import type { DispatchRequest } from "../../src/field-protocol/dispatch/dispatch-messages";
import { createTrip, definition, dispatch } from "./dispatch";
import { uuid } from "./field";

export const CUSTOMER = uuid(11);
export const SITE = uuid(12);
export const TRUCK = uuid(13);
export const SAND = uuid(14);
export const TRIP = uuid(15);

/** What the office begins with: its first customer, site, truck and material, and a trip for the driver. */
export function firstPlans({
  companyId,
  driver,
}: {
  companyId: string;
  driver: { id: string };
}): DispatchRequest[] {
  const setup = {
    [CUSTOMER]: definition(),
    [SITE]: definition({ kind: "site", label: "Taguig tower", parentId: CUSTOMER }),
    [TRUCK]: definition({ kind: "truck", label: "Truck 7", ownership: "owned" }),
    [SAND]: definition({ kind: "material", label: "Sand", unit: "m3" }),
  };
  // Entries keep the order of setup, so the customer precedes the site that names it as parent.
  const saved = Object.entries(setup).map(([recordId, wanted]) => ({ recordId, definition: wanted }));
  const commands: DispatchCommand[] = [
    ...saved.map((save) => ({ kind: "save-setup" as const, expectedVersion: 0, ...save })),
    createTrip(15, {
      customer: { id: CUSTOMER, version: 1 },
      site: { id: SITE, version: 1 },
      truck: { id: TRUCK, version: 1 },
      lines: [{ id: uuid(16), material: { id: SAND, version: 1 }, quantity: "10" }],
    }),
    { kind: "assign-trip", tripId: TRIP, expectedVersion: 1, driverId: driver.id },
  ];
  // The six commands get request ids uuid(900) to uuid(905), apart from record ids 11 to 16.
  return commands.map((command, n) => dispatch(command, { companyId, requestId: uuid(900 + n) }));
}
