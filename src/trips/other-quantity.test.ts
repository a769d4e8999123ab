/*
 * Checks when a delivered quantity is too far from the plan, and how long the rest of a delivery
 * counts as owed.
 */
import { expect, test } from "vitest";
import { office } from "../../test-support/records/money";
import { reportedTrip } from "../../test-support/records/trips";
import { isOtherQuantity, unplannedRest } from "./other-quantity";
import { confirm, createRemainder } from "./rules";

// For m3 and tonne, a plan of 10 000 thousandths allows a difference of 1000, so 9 m3 is just
// within it.
test.each([
  ["m3", 100, true],
  ["m3", 6, true],
  ["m3", 9, false],
  ["tonne", 10.8, false],
  ["load", 9, true],
  ["piece", 11, true],
  ["load", 10, false],
] as const)("10 %s planned and %d delivered stands out: %s", (unit, delivered, expected) => {
  const line = { label: "", unit, plannedMilli: 10_000, deliveredMilli: delivered * 1000 };
  expect(isOtherQuantity(line)).toBe(expected);
});

test("the rest of a delivery is missing from its approval until a trip is planned for it", () => {
  const withActual = (first: string, second: string) =>
    reportedTrip({
      actual: [
        { lineId: "line-1", quantity: first },
        { lineId: "line-2", quantity: second },
      ],
    });
  const reported = withActual("9.5", "3");
  const confirmed = confirm(reported, office, 3);
  const { parent } = createRemainder(confirmed, office, 4, "trip-2");
  // Half a cubic metre alone is within the margin. Two missing pieces are not, and then each short
  // line is named, the 0.5 m3 included.
  expect(
    [reported, confirmed, parent, confirm(withActual("9.5", "5"), office, 3)].map(unplannedRest),
  ).toEqual(["", "0.5 m3 sand label + 2 piece pipe label", "", ""]);
});
