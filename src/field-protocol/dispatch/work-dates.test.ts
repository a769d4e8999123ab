import { expect, test } from "vitest";
import { parseSchedules, requireDispatchWindow, requireScheduleWindow, scheduleOf } from "./work-dates";

const newYear = Date.parse("2026-12-31T23:30:00.000Z");

test.each<[unknown, number, boolean]>([
  [null, NaN, true],
  ["2028-01-02", newYear, true],
  ["2028-01-03", newYear, false],
  ["2025-12-31", newYear, true],
  ["2025-12-30", newYear, false],
  ["2028-02-29", Date.parse("2027-06-01T00:00:00.000Z"), true],
  ["2027-02-29", newYear, false],
  ["2027-13-01", newYear, false],
  ["2027-3-1", newYear, false],
  ["2027-03-01", NaN, false],
])("the day %s can be planned at %d: %s", (day, now, isPossible) => {
  const requireIt = () => requireScheduleWindow(day, now);
  if (isPossible) expect(requireIt).not.toThrow();
  else expect(requireIt).toThrow("invalid");
});

test("dispatch plans days in its second protocol alone", () => {
  const request = (protocol: number, kind: string) => ({
    protocol,
    command: { kind, workDate: "2040-01-01" },
  });
  expect(() => requireDispatchWindow(request(2, "create-trip"), newYear)).toThrow("invalid");
  expect(() => requireDispatchWindow(request(2, "schedule-trip"), newYear)).toThrow("invalid");
  expect(() =>
    requireDispatchWindow({ protocol: 2, command: { kind: "create-trip" } }, newYear),
  ).not.toThrow();
  expect(() => requireDispatchWindow(request(1, "create-trip"), newYear)).not.toThrow();
  expect(() => requireDispatchWindow(request(2, "assign-trip"), newYear)).not.toThrow();
});

const entry = { tripId: "trip-1", version: 20, workDate: "2027-03-02" };

test.each<[string, unknown, string | null]>([
  ["one day", [entry], null],
  ["a day taken away", [{ ...entry, workDate: null }], null],
  ["two days of one trip", [entry, entry], "unavailable"],
  ["a day of no trip", [{ ...entry, tripId: "trip-9" }], "unavailable"],
  ["version 0", [{ ...entry, version: 0 }], "unavailable"],
  ["version 21", [{ ...entry, version: 21 }], "unavailable"],
  ["a member too many", [{ ...entry, by: "office-1" }], "unavailable"],
  ["more days than trips", [entry, entry, entry], "unavailable"],
  ["a day that does not exist", [{ ...entry, workDate: "2027-02-30" }], "invalid"],
  ["no list", {}, "unavailable"],
])("a stored schedule with %s", (_name, schedules, refusal) => {
  const parse = () => parseSchedules(schedules, ["trip-1", "trip-2"]);
  if (refusal === null) expect(parse()).toEqual(schedules);
  else expect(parse).toThrow(refusal);
});

test("a trip without a day reads as never scheduled", () => {
  expect(scheduleOf(parseSchedules(undefined, []), "trip-1")).toEqual({
    tripId: "trip-1",
    version: 0,
    workDate: null,
  });
});
