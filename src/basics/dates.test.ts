/*
 * Checks the date and time guards with texts of the right form but impossible values, and with
 * near misses of the form.
 */
import { expect, test } from "vitest";
import { isCalendarDate, isCanonicalTime } from "./dates";

test("only days that the calendar has are dates", () => {
  // 2000 is a leap year because 400 divides it; 2100 is divided by 100 but not by 400, so it has
  // no 29 February.
  const days = ["2028-02-29", "2027-02-29", "2000-02-29", "2100-02-29", "2027-12-31", "2027-04-31"];
  expect(days.filter(isCalendarDate)).toEqual(["2028-02-29", "2000-02-29", "2027-12-31"]);
  const wrong = ["2027-13-01", "2027-00-10", "2027-01-00", "2027-01-32", "2027-1-01", "2027-01-01 "];
  expect(wrong.filter(isCalendarDate)).toEqual([]);
});

test("times are written in one way alone", () => {
  const times = ["00:00:00.000Z", "23:59:59.999Z", "24:00:00.000Z", "23:59:60.000Z", "12:00:00Z"];
  const others = ["12:00:00.000z", "12:00:00.000+08:00", "12:00:00.0000Z"];
  expect([...times, ...others].filter((time) => isCanonicalTime(`2027-03-31T${time}`))).toEqual(
    times.slice(0, 2),
  );
  // The form fits here; the check of the day refuses it.
  expect(isCanonicalTime("2027-02-30T12:00:00.000Z")).toBe(false);
});
