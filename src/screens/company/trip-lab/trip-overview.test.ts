/*
 * Checks how the lab's sample assignments and planned trips become the rows of one list, and how
 * that list is then searched and narrowed by status. The searches run on the rows built first, so
 * a change to those rows shows in both halves of the first test. The last test covers stored
 * states that have to be refused.
 */
import { expect, test } from "vitest";
import { listedTrip } from "../../../../test-support/records/trip-requests";
import type { TripListRecord } from "../../../trips/list";
import { dispatchSamples } from "../../../workspaces/lab/dispatch-samples";
import { filterTrips, overviewTrips } from "./trip-overview";

const trip = (number: number, changes: object = {}) => listedTrip(number, changes) as TripListRecord;
/**
 * Quantities are whole thousandths: 1_250_500 is shown as 1,250.5 and 40_000 as 40.
 */
const line = { label: "Sand", unit: "m3", quantityMilli: 1_250_500 };

test("the lab's trips stand in one list, each with its load and its driver in words", () => {
  const rows = overviewTrips(
    [
      trip(1, { lines: [line, { label: "Hollow blocks", unit: "piece", quantityMilli: 40_000 }] }),
      trip(2, { state: "assigned", driverId: dispatchSamples.drivers[1]?.userId }),
      trip(3, { state: "cancelled", driverId: "somebody" }),
    ],
    [{ trip_id: "LAB-002" }],
  );
  expect(rows.map(({ status, driver, quantity }) => [status, driver, quantity])).toEqual([
    ["assigned", "Sample field assignment", "6 m³ Washed sand"],
    ["local", "Sample field assignment", "4 m³ Gravel"],
    ["assigned", "Sample field assignment", "8 m³ Washed sand"],
    ["draft", "No driver assigned", "1,250.5 m³ Sand · 40 pcs Hollow blocks"],
    ["assigned", "Sample Driver 02", "2.5 m³ Sand"],
    ["cancelled", "Assigned driver", "2.5 m³ Sand"],
  ]);

  const found = (query: string, status: Parameters<typeof filterTrips>[2]) =>
    filterTrips(rows, query, status).map(({ id }) => id.slice(-3));
  // Neither case nor the blanks around the query count. LAB-002 carries gravel and drops out. An
  // assignment and a planned trip can share an ending such as 001, so the order tells them apart.
  expect(found(" SAND ", "all")).toEqual(["001", "003", "001", "002", "003"]);
  expect(found("", "local")).toEqual(["002"]);
  expect(found("north", "draft")).toEqual(["001"]);
});

// "local" has a label but is no stored state, and "toString" would pass a lookup that also accepts
// inherited properties.
test.for(["local", "toString", "lost"])("a stored trip that is %s is not shown as another", (state) => {
  expect(() => overviewTrips([trip(1, { state })], [])).toThrow("Unknown dispatch status");
});
