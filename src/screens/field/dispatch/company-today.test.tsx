/*
 * Checks how a company's trips, setup records, kept requests and drivers' reports are summed up
 * for one day. `directory` turns a short table of trips into the full input, so each test states
 * only what matters to it. The day is passed in, which keeps the results independent of the clock.
 */
import { expect, test } from "vitest";
import { record } from "../../../../test-support/records/dispatch";
import { COMPANY, driver } from "../../../../test-support/records/money";
import { assignedTrip } from "../../../../test-support/records/trips";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";
import type { TripState } from "../../../trips/trip";
import { countReports, summarizeToday } from "./company-today";

const TODAY = "2026-05-04";
/**
 * Null stands for no kept request, in each of the four places.
 */
const NOTHING_PENDING = { operation: null, billing: null, review: null, dispatch: null };

/** The company's trips by their ids: state, work date and driver. */
function directory(
  trips: Readonly<Record<string, readonly [TripState, string | null, (string | null)?]>>,
  others: Partial<OfficeDirectory> = {},
): OfficeDirectory {
  // The default driver fills in only a left-out entry. An explicit null stays, and gives a trip
  // without a driver.
  return {
    records: [],
    trips: Object.entries(trips).map(([id, [state, , driverId = driver.userId]]) => ({
      ...assignedTrip({ id }),
      state,
      driverId,
    })),
    schedules: Object.entries(trips).map(([tripId, [, workDate]]) => ({ tripId, workDate, version: 1 })),
    drivers: [{ id: driver.userId, companyId: COMPANY, role: "driver", label: "Ben Reyes", active: true }],
    pending: NOTHING_PENDING,
    ...others,
  };
}

test("a trip is overdue only while it is open, and the oldest comes first", () => {
  // Listed out of order on purpose, so that sorting by date can be told from keeping the given
  // order.
  const trips = directory({
    "today-1": ["cancelled", TODAY],
    "late-2": ["assigned", "2026-05-02"],
    "past-1": ["reported", "2026-05-03"],
    "late-1": ["draft", "2026-04-29"],
    "next-1": ["assigned", "2026-05-05"],
    "none-1": ["confirmed", null],
  });
  const today = summarizeToday(trips, COMPANY, TODAY);
  // The reported trip of May 3 is no longer open, so it is earlier and not overdue. The cancelled
  // one still counts under its day.
  expect(today.counts).toEqual({ overdue: 2, today: 1, upcoming: 1, earlier: 1, unscheduled: 1 });
  expect(today.due.map(({ id }) => id)).toEqual(["late-1", "late-2", "today-1"]);
  expect(today.trips.map(({ id }) => id)).toEqual(trips.trips.map(({ id }) => id));
});

test("a trip names its driver, or says why it can't", () => {
  // Covers a known driver, an id that isn't among the drivers, and no id at all.
  const trips = directory({
    a: ["assigned", TODAY],
    b: ["assigned", TODAY, "somebody-who-left"],
    c: ["draft", TODAY, null],
  });
  const today = summarizeToday(trips, COMPANY, TODAY);
  expect(today.trips.map((trip) => [trip.driver, trip.lacksDriver])).toEqual([
    ["Ben Reyes", false],
    ["Unavailable Driver", true],
    ["Unassigned", true],
  ]);
});

test("what a company can plan with is what it has now, and any request that is kept counts as open", () => {
  // Two customers give one kind. The archived site and the legacy truck add none, although each is
  // the only record of its kind.
  const records = [
    record("customer-1"),
    record("customer-2"),
    record("site-1", { kind: "site", status: "archived" }),
    record("truck-1", { kind: "truck", legacy: true }),
  ];
  const { kinds, drivers, retained } = summarizeToday(directory({}, { records }), COMPANY, TODAY);
  expect({ kinds, drivers, retained }).toEqual({ kinds: ["customer"], drivers: 1, retained: false });
  // Any value but null counts: even an empty object as text makes the request a kept one.
  const pending = { ...NOTHING_PENDING, dispatch: "{}" };
  expect(summarizeToday(directory({}, { pending }), COMPANY, TODAY).retained).toBe(true);
});

test("deliveries wait for a review, and reports of any kind can answer an earlier assignment", () => {
  // The cast lets each row carry little more than its kind and review state.
  const rows = [
    ["delivery", "needs_review"],
    ["delivery", "approved"],
    ["expense", "needs_review"],
    ["expense", "assignment_changed"],
  ].map(([kind, review]) => ({ claim: { kind }, receipt: { review }, download: {} }) as FieldInboxRow);
  // The approved delivery and the waiting expense aren't counted for review, while the changed
  // assignment counts although it is an expense.
  expect(countReports(rows)).toEqual({ review: 1, changed: 1 });
});
