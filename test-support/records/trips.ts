/*
 * Makes trips by running the real rules instead of writing out their state. `draftInput` feeds
 * `draft`, `assign` gives the result to the driver, and `reportDelivery` adds a report built from
 * the lines of that same trip. Overrides replace whole top-level fields at each stage.
 */
import { assign, draft, reportDelivery, type DraftInput, type ReportInput } from "../../src/trips/rules";
import type { LinkedMaterial, LinkedRecord, LinkedSite, Trip } from "../../src/trips/trip";
import { COMPANY, driver, office } from "./money";

/** Small makers of trips in company "north": 10 m3 of sand and 5 pieces of pipe, for one driver. */

export function linked(id: string, overrides: Partial<LinkedRecord> = {}): LinkedRecord {
  return { id, companyId: COMPANY, active: true, label: `${id} label`, ...overrides };
}

/**
 * The customer id is the one that `draftInput` uses, so overriding only one of the two gives a
 * site of another customer.
 */
export function site(overrides: Partial<LinkedSite> = {}): LinkedSite {
  return { ...linked("site-1"), customerId: "customer-1", ...overrides };
}

export function material(id: string, unit: LinkedMaterial["unit"]): LinkedMaterial {
  return { ...linked(id), unit };
}

export function draftInput(overrides: Partial<DraftInput> = {}): DraftInput {
  return {
    id: "trip-1",
    customer: linked("customer-1"),
    site: site(),
    truck: linked("truck-1"),
    lines: [
      { id: "line-1", material: material("sand", "m3"), quantity: "10" },
      { id: "line-2", material: material("pipe", "piece"), quantity: "5" },
    ],
    ...overrides,
  };
}

export function assignedTrip(overrides: Partial<DraftInput> = {}): Trip {
  const trip = draft(office, draftInput(overrides));
  // The 1 is the version expected of a fresh draft. `reportedTrip` reads `trip.version` instead,
  // because assigning comes in between.
  return assign(trip, office, 1, { userId: driver.userId, companyId: COMPANY, active: true, role: "driver" });
}

export function reportInput(trip: Trip, overrides: Partial<ReportInput> = {}): ReportInput {
  // Settled before the object is built, because the default photo names its report too: an
  // override of "report-2" reaches both. A test that overrides `photos` has to set their
  // `reportId` itself.
  const id = overrides.id ?? "report-1";
  return {
    id,
    outcome: "delivered",
    receiver: "J. Santos",
    actual: trip.lines.map((line) => ({ lineId: line.id, quantity: String(line.quantity / 1000) })),
    photos: [{ id: "photo-1", companyId: trip.companyId, tripId: trip.id, reportId: id, verified: true }],
    ...overrides,
  };
}

export function reportedTrip(overrides: Partial<ReportInput> = {}): Trip {
  const trip = assignedTrip();
  return reportDelivery(trip, driver, trip.version, reportInput(trip, overrides));
}
