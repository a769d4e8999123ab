/*
 * Checks the money helpers at the edges of their ranges. Tables drive the reading and writing of
 * peso text, up to the largest integer that a JavaScript number holds exactly; the last two tests
 * cover rounding by thousandths and the refusals of the arithmetic helpers.
 */
import { expect, test } from "vitest";
import {
  centavos,
  formatPesos,
  parsePesos,
  roundedLineCentavos,
  subtractCentavos,
  sumCentavos,
  sumSignedCentavos,
} from "./money";

const MOST = 9_007_199_254_740_991;

test.each([
  ["0", 0],
  ["0.00", 0],
  ["0.05", 5],
  ["0.5", 50],
  ["12.3", 1230],
  ["2500.75", 250_075],
  ["90071992547409.91", MOST],
])("reads %s pesos", (text, amount) => expect(parsePesos(text)).toBe(amount));

test.each([
  "01",
  "1.",
  ".5",
  "1.234",
  "-1",
  "+1",
  "1,000",
  " 1",
  "1 ",
  "1e3",
  "₱1",
  "",
  "1".repeat(15),
  "1\n",
  1,
])("refuses %j as pesos", (text) =>
  expect(() => parsePesos(text)).toThrow("Use plain nonnegative pesos with at most two decimals"),
);

test.each([
  [0, "₱0.00"],
  [-5, "-₱0.05"],
  [99_999, "₱999.99"],
  [100_000, "₱1,000.00"],
  [-123_456, "-₱1,234.56"],
  [100_000_000, "₱1,000,000.00"],
  [MOST, "₱90,071,992,547,409.91"],
])("writes %d centavos as %s", (amount, text) => expect(formatPesos(amount)).toBe(text));

test("lines round to the nearest centavo, halves upward", () => {
  // Quantities are in thousandths: 1500 at 333 is 499.5, which becomes 500, while 1 at 499 is
  // 0.499 and becomes 0.
  const lines = [
    [1500, 333, 500],
    [1, 500, 1],
    [1, 499, 0],
    [2500, 1999, 4998],
    [1000, 0, 0],
    [1333, 10_001, 13_331],
  ] as const;
  for (const [quantity, rate, amount] of lines) expect(roundedLineCentavos(quantity, rate)).toBe(amount);
  expect(() => roundedLineCentavos(0, 1)).toThrow("Invalid thousandth quantity");
  expect(() => roundedLineCentavos(1, -1)).toThrow("Invalid integer centavos");
});

test("amounts are exact or refused, never approximated", () => {
  expect(sumCentavos([])).toBe(0);
  expect(subtractCentavos(5, 7)).toBe(-2);
  expect(sumSignedCentavos(-5, 3)).toBe(-2);
  // The inputs are valid by themselves here; it is the result that leaves the safe range.
  for (const beyond of [
    () => sumCentavos([MOST, 1]),
    () => sumSignedCentavos(MOST, 1),
    () => parsePesos("90071992547409.92"),
    () => roundedLineCentavos(999_999_999, MOST),
  ]) {
    expect(beyond).toThrow("Money range exceeded");
  }
  // -0 would pass both the integer check and `>= 0`, so it needs its own refusal. MOST + 1 is
  // refused as an amount, before anything is added up.
  for (const amount of [-1, 1.5, "1", -0, Number.NaN, MOST + 1]) {
    expect(() => sumCentavos([amount as number])).toThrow("Invalid integer centavos");
  }
  expect(() => centavos(-0, true)).toThrow("Invalid integer centavos");
  expect(() => sumCentavos("1" as never)).toThrow("Expected amounts");
});
