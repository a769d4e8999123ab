/*
 * Checks how a work date and an open or closed trip lead to a group, how rows are sorted into
 * those groups, and when the day changes.
 */
import { expect, test } from "vitest";
import { groupWork, uiManilaToday, workGroup } from "./work-dates";

const today = "2024-03-11";

test.for([
  [undefined, "unscheduled", "unscheduled"],
  ["", "unscheduled", "unscheduled"],
  ["2024-03-11", "today", "today"],
  ["2024-03-12", "upcoming", "upcoming"],
  ["2024-03-10", "overdue", "earlier"],
] as const)("a trip dated %j is %s while it is open, and %s afterwards", ([date, open, closed]) => {
  expect([workGroup(date, true, today), workGroup(date, false, today)]).toEqual([open, closed]);
});

test("trips are grouped by work date, the oldest first, and equal dates stay in their order", () => {
  // "b" has no second word, so its date is undefined. It sorts first as an empty string, yet its
  // group still comes last, since `WORK_GROUPS` sets the order of groups.
  const trips = ["a 2024-03-12", "b", "c 2024-03-09", "d 2024-03-11", "e 2024-03-08", "f 2024-03-11"];
  const dateOf = (trip: string) => trip.split(" ")[1];
  expect(groupWork(trips, dateOf, (trip) => trip !== "c 2024-03-09", today)).toEqual([
    { group: "overdue", rows: ["e 2024-03-08"] },
    { group: "today", rows: ["d 2024-03-11", "f 2024-03-11"] },
    { group: "upcoming", rows: ["a 2024-03-12"] },
    { group: "earlier", rows: ["c 2024-03-09"] },
    { group: "unscheduled", rows: ["b"] },
  ]);
  expect(groupWork([], dateOf, () => true, today)).toEqual([]);
});

test("a day begins at midnight in Manila", () => {
  // Months count from 0, so this is 16:00 UTC on 10 March, which is 00:00 on 11 March in Manila,
  // at UTC+8.
  const midnight = Date.UTC(2024, 2, 10, 16);
  expect([uiManilaToday(midnight - 1), uiManilaToday(midnight)]).toEqual(["2024-03-10", "2024-03-11"]);
});
