/*
 * Pins the Manila business day, the order of rows and the page arithmetic, with times on both
 * sides of one midnight.
 */
import { expect, test } from "vitest";
import { pageCount, pageOf, rowsBetween, statementPostingDate } from "./posted-rows";

/**
 * Manila is eight hours ahead of UTC, so 16:00 UTC on 31 May is midnight on 1 June there.
 */
const MIDNIGHT = "2027-05-31T16:00:00.000Z";
const JUST_BEFORE = "2027-05-31T15:59:59.999Z";

test("a day begins at midnight in Manila", () => {
  expect([JUST_BEFORE, MIDNIGHT].map(statementPostingDate)).toEqual(["2027-05-31", "2027-06-01"]);
  // The same moment without milliseconds isn't in canonical form.
  expect(() => statementPostingDate("2027-05-31T16:00:00Z")).toThrow("Invalid statement posting time.");
});

test("rows are newest first, and of one time the later row comes first", () => {
  const rows = [
    { id: "a", at: MIDNIGHT },
    { id: "b", at: JUST_BEFORE },
    { id: "c", at: MIDNIGHT },
  ];
  const ids = (from: string | null, to: string | null) => rowsBetween(rows, from, to).map((row) => row.id);
  expect(ids(null, null)).toEqual(["c", "a", "b"]);
  expect(ids("2027-06-01", "2027-06-01")).toEqual(["c", "a"]);
  expect(ids(null, "2027-05-31")).toEqual(["b"]);
  // The input keeps its order; sorting must work on a copy.
  expect(rows.map((row) => row.id)).toEqual(["a", "b", "c"]);
});

test("a page holds twenty rows, and an empty list has one page", () => {
  const rows = Array.from({ length: 41 }, (_, index) => index);
  // 21 rows need a second page and 41 a third, which holds one row.
  expect([0, 20, 21, 41].map((count) => pageCount(count))).toEqual([1, 1, 2, 3]);
  expect([0, 2, 3].map((page) => pageOf(rows, page).length)).toEqual([20, 1, 0]);
});
