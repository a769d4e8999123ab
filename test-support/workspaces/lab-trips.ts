/*
 * Sets up the lab's trips on storage in memory and builds requests to create trips from the sample
 * customers, sites, trucks, materials and drivers. A storage passed in again lets a second lab
 * start on what the first one left.
 */
import { createLabDatabase } from "../../src/storage/create-lab-database";
import type { TripRequest } from "../../src/trips/wire";
import { dispatchSamples } from "../../src/workspaces/lab/dispatch-samples";
import { createLabTrips } from "../../src/workspaces/lab/lab-trips";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage } from "../phone/storage";

/** The lab's trips on a phone in memory. */
export function createLab(storage = createMemoryStorage()) {
  const lab = createLabDatabase(storage);
  return { storage, lab, ...createLabTrips(lab, createMemoryPhone().crypto.randomUuid) };
}

const { customers, sites, trucks, materials, drivers } = dispatchSamples;
export const north = { customerId: customers[0]!.id, siteId: sites[0]!.id, truckId: trucks[0]!.id };
export const southSiteId = sites[1]!.id;
/**
 * The cast isn't checked at run time, so the samples must hold at least two materials.
 */
export const [sand, blocks] = materials.map(({ id }) => id) as [string, string];
export const [firstDriver, secondDriver] = drivers.map(({ userId }) => userId) as [string, string];

/** A trip of 2.5 m³ of sand to the north site. Each number is another request. */
export function plan(
  number: number,
  { material = sand, quantity = "2.5", ...changes }: Partial<typeof north> & PlannedLoad = {},
): TripRequest {
  // The number alone decides the id: 7 ends in 000000000007, and planning 7 again repeats the same
  // request id, even with another load.
  const id = `a0000000-0000-4000-8000-${String(number).padStart(12, "0")}`;
  const lines = [{ id, materialId: material, quantity }];
  return { action: "create", command: { requestId: id, definition: { ...north, ...changes, lines } } };
}

interface PlannedLoad {
  material?: string;
  quantity?: string;
}
