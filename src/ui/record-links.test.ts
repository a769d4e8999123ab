/*
 * Checks which route parameters pass as a record's id, and which kinds of money request lead to a
 * screen.
 */
import { expect, test } from "vitest";
import { pendingCostPath, sourceRouteId } from "./record-links";

test.for<[parameter: unknown, isAccepted: boolean]>([
  ["4b1f6c1e-0000-4000-8000-00000000000a", true],
  ["Trip_7", true],
  ["a".repeat(100), true],
  ["a".repeat(101), false],
  ["a b", false],
  ["a.b", false],
  ["a\n", false],
  ["", false],
  [undefined, false],
  [7, false],
  [["trip-7"], false],
])("%j names a record: %s", ([parameter, isAccepted]) => {
  expect(sourceRouteId(parameter)).toBe(isAccepted ? parameter : undefined);
});

test("a kind that no screen settles leads nowhere", () => {
  expect(pendingCostPath("reverse-writeoff")).toBe("/writeoffs-preview");
  // Every object inherits a constructor, so a plain lookup would give a function here;
  // Object.hasOwn keeps it out.
  expect(pendingCostPath("constructor")).toBeUndefined();
});
