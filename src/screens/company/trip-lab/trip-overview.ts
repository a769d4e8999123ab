import { isFound } from "../../../basics/texts";
import type { TripListLine, TripListRecord } from "../../../trips/list";
import type { TripState } from "../../../trips/trip";
import { assignments, type SampleAssignment } from "../../../workspaces/lab/assignments";
import { dispatchSamples } from "../../../workspaces/lab/dispatch-samples";
import { displayQuantity } from "./display-quantity";

/** "local" is a delivery whose report was saved on this phone, and sent nowhere. */
export type TripStatus = TripState | "local";

export const statusLabels: Readonly<Record<TripStatus, string>> = {
  draft: "Draft",
  assigned: "Assigned",
  reported: "For review",
  confirmed: "Confirmed",
  cancelled: "Cancelled",
  failed: "Failed",
  local: "Saved locally",
};

/** One trip of the lab: a sample assignment to report, or a trip that was planned here. */
export interface OverviewTrip {
  readonly id: string;
  readonly source: "field" | "dispatch";
  readonly customer: string;
  readonly site: string;
  readonly truck: string;
  readonly driver: string;
  readonly quantity: string;
  readonly status: TripStatus;
}

/** The sample assignments, then the planned trips in their order. */
export function overviewTrips(
  trips: readonly TripListRecord[],
  reports: readonly { readonly trip_id: string }[],
): OverviewTrip[] {
  const reported = new Set(reports.map((report) => report.trip_id));
  return [
    ...assignments.map((assignment) => fieldRow(assignment, reported.has(assignment.id))),
    ...trips.map(dispatchRow),
  ];
}

/** Finds the text in any case, in all that a row says but its status. */
export function filterTrips(
  rows: readonly OverviewTrip[],
  query: string,
  status: TripStatus | "all",
): OverviewTrip[] {
  return rows.filter((row) => {
    const { id, customer, site, truck, driver, quantity } = row;
    const text = [id, customer, site, truck, driver, quantity].join(" ");
    return (status === "all" || row.status === status) && isFound(text, query);
  });
}

function fieldRow(
  { id, customer, site, truck, ...load }: SampleAssignment,
  isReported: boolean,
): OverviewTrip {
  return {
    id,
    source: "field",
    customer,
    site,
    truck,
    driver: "Sample field assignment",
    quantity: `${load.quantity} m³ ${load.material}`,
    status: isReported ? "local" : "assigned",
  };
}

function dispatchRow({ id, customer, site, truck, driverId, lines, state }: TripListRecord): OverviewTrip {
  if (!isTripState(state)) throw new Error("Unknown dispatch status");
  return {
    id,
    source: "dispatch",
    customer: customer.label,
    site: site.label,
    truck: truck.label,
    driver: driverId === null ? "No driver assigned" : (sampleDriverLabel(driverId) ?? "Assigned driver"),
    quantity: lines.map(loadOf).join(" · "),
    status: state,
  };
}

/** Stored trips may come from another version of the app. */
const isTripState = (state: string) => state !== "local" && Object.hasOwn(statusLabels, state);

/** Undefined for a driver who is none of the lab's. */
export const sampleDriverLabel = (driverId: string): string | undefined =>
  dispatchSamples.drivers.find(({ userId }) => userId === driverId)?.label;

const UNIT_WORDS: Readonly<Record<string, string>> = { m3: "m³", piece: "pcs", load: "load", tonne: "t" };

const loadOf = ({ quantityMilli, unit, label }: TripListLine) =>
  `${displayQuantity(quantityMilli)} ${UNIT_WORDS[unit] ?? unit} ${label}`;
