/*
 * Checks the formatters against one instant, 16:30 UTC, when Manila, eight hours ahead, already
 * has the next day.
 */
import { expect, test } from "vitest";
import { manilaDay, manilaDayInWords, manilaHour, manilaTime } from "./manila-time";

test("times are those of a clock in Manila", () => {
  const time = "2024-03-10T16:30:00.000Z";
  // The space before AM may be a special one, depending on the locale data, so any white space is
  // made plain first.
  expect(manilaTime(time).replaceAll(/\s/g, " ")).toBe("Mar 11, 2024, 12:30 AM");
  expect(manilaHour(time).replaceAll(/\s/g, " ")).toBe("12:30 AM");
  expect([manilaDay(Date.parse(time)), manilaDayInWords(time)]).toEqual(["Mon, Mar 11", "Monday, March 11"]);
});
