/*
 * Holds the fixed customers, sites, trucks, materials and drivers that the lab plans its trips
 * with, all in the company of one sample scope. Small numbers are turned into ids, and links use
 * the same numbers: site 3 belongs to customer 1, site 4 to customer 2.
 */
import { deepFreeze } from "../../basics/records";
import type { TripScope } from "../../trips/journal";
import type { DriverInput } from "../../trips/rules";
import type { LinkedMaterial, LinkedRecord, LinkedSite } from "../../trips/trip";

/** The made-up office member whose trips the lab plans. */
export const sampleTripScope: TripScope = deepFreeze({
  audience: "trips.local-lab.v1",
  userId: "10000000-0000-4000-8000-000000000001",
  companyId: "20000000-0000-4000-8000-000000000001",
});

/**
 * Taken from the scope, so that the records cannot end up in another company than the member who
 * plans with them.
 */
const { companyId } = sampleTripScope;
/**
 * Fills the number up to twelve digits, which keeps the shape of a UUID: 7 ends in 000000000007,
 * 10 in 000000000010.
 */
const idOf = (number: number) => `40000000-0000-4000-8000-${String(number).padStart(12, "0")}`;
const record = (number: number, label: string) => ({ id: idOf(number), companyId, active: true, label });
/**
 * A driver has a `userId` where the other records have an `id`. Both come from one series, so a
 * number used for a record must not be used again for a driver.
 */
const driver = (number: number, label: string) => ({
  userId: idOf(number),
  companyId,
  active: true,
  label,
  role: "driver",
});

export interface DispatchSamples {
  readonly customers: readonly LinkedRecord[];
  readonly sites: readonly LinkedSite[];
  readonly trucks: readonly LinkedRecord[];
  readonly materials: readonly LinkedMaterial[];
  readonly drivers: readonly (DriverInput & { readonly label: string })[];
}

/** The records that the lab's trips are planned with. Never change their ids: stored trips refer to them. */
export const dispatchSamples: DispatchSamples = deepFreeze<DispatchSamples>({
  customers: [record(1, "Sample North Builder"), record(2, "Sample South Builder")],
  sites: [
    { ...record(3, "Sample North Site"), customerId: idOf(1) },
    { ...record(4, "Sample South Site"), customerId: idOf(2) },
  ],
  trucks: [record(5, "Sample Truck 01"), record(6, "Sample Truck 02")],
  materials: [
    { ...record(7, "Sample sand"), unit: "m3" },
    { ...record(8, "Sample hollow blocks"), unit: "piece" },
  ],
  drivers: [driver(9, "Sample Driver 01"), driver(10, "Sample Driver 02")],
});
