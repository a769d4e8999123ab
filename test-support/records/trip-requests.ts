/*
 * Builds create, assign and cancel requests and a listed trip out of numbered ids. Changes are
 * spread last and only one level deep, so a changed definition or line list replaces the whole
 * default and has to be given complete.
 */
import type { TripRequest } from "../../src/trips/wire";

/** The n-th made-up id, in capitals: what the app API sends and stores is in lower case. */
export const ID = (n: number) => `ABCDEF00-0000-4000-8000-${String(n).padStart(12, "0")}`;
/**
 * `id(7)` and `ID(7)` both end in 000000000007 and differ only in the first group, `abcdef00`
 * against `ABCDEF00`.
 */
export const id = (n: number) => ID(n).toLowerCase();

export const COMPANY = id(900);
export const TRIP = id(700);

type RequestOf<Action extends TripRequest["action"]> = Extract<TripRequest, { action: Action }>;
type Changes<Action extends TripRequest["action"]> = Partial<RequestOf<Action>["command"]>;

export const creation = (changes: Changes<"create"> = {}): RequestOf<"create"> => ({
  action: "create",
  command: {
    requestId: ID(1),
    definition: {
      customerId: ID(2),
      siteId: ID(3),
      truckId: ID(4),
      lines: [{ id: ID(5), materialId: ID(6), quantity: "2.5" }],
    },
    ...changes,
  },
});

/**
 * The trip id goes back to capitals here and equals `ID(700)`, whereas `cancellation` sends it in
 * lower case.
 */
export const assignment = (changes: Changes<"assign"> = {}): RequestOf<"assign"> => ({
  action: "assign",
  command: { requestId: ID(1), tripId: TRIP.toUpperCase(), expectedVersion: 1, driverId: ID(7), ...changes },
});

export const cancellation = (changes: Changes<"cancel"> = {}): RequestOf<"cancel"> => ({
  action: "cancel",
  command: { requestId: ID(1), tripId: TRIP, expectedVersion: 2, reason: " Rain ", ...changes },
});

/**
 * Ids 2 to 6 are those of `creation` in lower case, and 2500 thousandths is its quantity of "2.5".
 */
export const listedTrip = (n: number, changes: object = {}) => ({
  id: id(n),
  companyId: COMPANY,
  version: 1,
  state: "draft",
  customer: { id: id(2), label: " North Builder " },
  site: { id: id(3), label: "Gate 2" },
  truck: { id: id(4), label: "ABC 123", ownership: "hired" },
  driverId: null,
  cancellationReason: null,
  lines: [{ id: id(5), materialId: id(6), label: "Sand", unit: "m3", quantityMilli: 2500 }],
  ...changes,
});
