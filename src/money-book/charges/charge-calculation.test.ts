/*
 * Pins down how a delivery and a reviewed rate sheet become centavos, and which commands and
 * sources are refused on the way. Most cases start from the sound samples of the test support and
 * change one thing, so that the message expected belongs to that change. The last test covers the
 * comparison that ignores the trip's version.
 */
import { expect, test } from "vitest";
import { chargeSource, recordCharges } from "../../../test-support/records/money";
import type { RecordCharges } from "../model/commands";
import type { MaterialUnit } from "../model/materials";
import type { ChargeSource, ChargeSourceLine } from "../model/snapshots";
import { calculateTripCharges } from "./charge-calculation";
import { isSameChargeSource } from "./charged-delivery";

/**
 * The sample delivery has these two lines: 2,500 thousandths of a tonne of sand, and 4,000
 * thousandths of a load of gravel.
 */
const [sand, gravel] = chargeSource().lines as [ChargeSourceLine, ChargeSourceLine];
/**
 * Leaves one line in the delivery, so a command must bring exactly one rate for it.
 */
const withSand = (changes: Partial<ChargeSourceLine>) => chargeSource({ lines: [{ ...sand, ...changes }] });
/**
 * Defaults to the sand's line; a rate for gravel has to name `line-2`.
 */
const rate = (ratePesos: string, sourceLineId = "line-1") => ({ sourceLineId, ratePesos });

test("charges follow the delivery's lines, in whatever order the rates came", () => {
  // The rates come in reverse, yet the result must follow the source. Sand is 2,500 × 123,456 /
  // 1,000 = 308,640 centavos, gravel at a zero rate is accepted and adds nothing, and ₱500.5 reads
  // as 50,050, which gives 358,690.
  const command = recordCharges({
    rates: [rate("0", "line-2"), rate("1234.56")],
    haulingMode: "separate",
    haulingPesos: "500.5",
  });
  expect(calculateTripCharges(command, chargeSource())).toEqual({
    lines: [
      {
        sourceLineId: "line-1",
        label: "Sand",
        unit: "tonne",
        quantityMilli: 2500,
        rateCentavos: 123_456,
        amountCentavos: 308_640,
      },
      {
        sourceLineId: "line-2",
        label: "Gravel",
        unit: "load",
        quantityMilli: 4000,
        rateCentavos: 0,
        amountCentavos: 0,
      },
    ],
    haulingCentavos: 50_050,
    totalCentavos: 358_690,
  });
});

test.each<[quantityMilli: number, unit: MaterialUnit, ratePesos: string, centavos: number]>([
  [1333, "m3", "100.01", 13_331],
  [500, "tonne", "0.01", 1],
  [2500, "tonne", "0.01", 3],
  [0, "load", "90000000000000", 0],
  [2000, "piece", "1.5", 300],
])("%i thousandths (%s) at ₱%s are %i centavos", (quantityMilli, unit, ratePesos, centavos) => {
  const command = recordCharges({ rates: [rate(ratePesos)] });
  // The total can stand for the line's amount because the sample's hauling adds nothing.
  expect(calculateTripCharges(command, withSand({ quantityMilli, unit })).totalCentavos).toBe(centavos);
});

// Which message appears depends on the order of checks: one rate for two lines fails on the count,
// while two rates get past it and fail on a repeated or unknown id. "constructor" is a name that
// plain objects inherit, so it would slip through a lookup by key in an object.
test.each<[string, Partial<RecordCharges>, string]>([
  ["a blank note", { note: " " }, "Charge review note is required (up to 240 characters)."],
  [
    "another version of the trip",
    { expectedTripVersion: 2 },
    "Confirmed trip changed. Read the source before charging.",
  ],
  ["another trip", { tripId: "trip-2" }, "Confirmed trip changed. Read the source before charging."],
  [
    "rates nobody reviewed",
    { reviewed: false },
    "Confirm that all material rates and hauling were reviewed.",
  ],
  ["a line without a rate", { rates: [rate("1")] }, "Enter a rate for every confirmed material line."],
  ["two rates for one line", { rates: [rate("1"), rate("2")] }, "Duplicate or unknown charge rate line"],
  [
    "a rate for an unknown line",
    { rates: [rate("1"), rate("2", "line-3")] },
    "Duplicate or unknown charge rate line",
  ],
  [
    "a rate that is no record",
    { rates: [rate("1"), null as never] },
    "Duplicate or unknown charge rate line",
  ],
  [
    "a rate with a leading zero",
    { rates: [rate("01.50"), rate("2", "line-2")] },
    "Use plain nonnegative pesos with at most two decimals",
  ],
  ["no hauling mode", { haulingMode: "constructor" as never }, "Choose how hauling is charged."],
  [
    "a separate fee of nothing",
    { haulingMode: "separate", haulingPesos: "0.00" },
    "Separate hauling must be positive; included or no hauling must be zero.",
  ],
  [
    "a fee without hauling",
    { haulingMode: "none", haulingPesos: "5" },
    "Separate hauling must be positive; included or no hauling must be zero.",
  ],
])("refuses %s", (_name, changes, message) => {
  expect(() => calculateTripCharges(recordCharges(changes), chargeSource())).toThrow(message);
});

test("fifty of the largest lines stay exact, and a total beyond that is refused", () => {
  const lines = Array.from({ length: 50 }, (_, index) => ({
    ...sand,
    id: `line-${index}`,
    quantityMilli: 999_999_999,
  }));
  // Gives every line the same rate, so the total is fifty times one rounded line.
  const chargeAt = (ratePesos: string) =>
    calculateTripCharges(
      recordCharges({ rates: lines.map((line) => rate(ratePesos, line.id)) }),
      chargeSource({ lines }),
    );
  // 999,999.999 units at 180,143,985 centavos are 180,143,984,819,856.015 centavos, fifty times.
  expect(chargeAt("1801439.85").totalCentavos).toBe(9_007_199_240_992_800);
  // One centavo more per unit makes the total 9,007,199,290,992,800, above the largest safe
  // integer of 9,007,199,254,740,991. Each line still fits on its own; the sum is what goes too
  // far.
  expect(() => chargeAt("1801439.86")).toThrow("Money range exceeded");
});

// A string given to `toThrow` needs to be only a part of the message, so the quantity rows match
// the longer text that also mentions the unit. Pieces must be whole, which 1,500 thousandths are
// not.
test.each<[string, ChargeSource, string]>([
  ["no delivery", null as never, "Confirmed charge source required"],
  [
    "a trip that is still open",
    chargeSource({ state: "planned" as never }),
    "Only confirmed trips in this company can be charged.",
  ],
  ["version 0", chargeSource({ version: 0 }), "Invalid confirmed trip version"],
  ["no report", chargeSource({ report: undefined as never }), "Charge source references required"],
  [
    "a customer without a name",
    chargeSource({ customer: { ...chargeSource().customer, label: "" } }),
    "Customer is required (up to 240 characters).",
  ],
  [
    "another customer's site",
    chargeSource({ site: { ...chargeSource().site, customerId: "customer-2" } }),
    "Charge source relationship mismatch",
  ],
  ["no lines", chargeSource({ lines: [] }), "Use one to fifty confirmed material lines"],
  ["a line twice", chargeSource({ lines: [sand, sand] }), "Duplicate or foreign charge source line"],
  ["half a piece", withSand({ unit: "piece", quantityMilli: 1500 }), "Invalid confirmed material quantity"],
  ["too much sand", withSand({ quantityMilli: 1_000_000_000 }), "Invalid confirmed material quantity"],
])("refuses a source with %s", (_name, source, message) => {
  expect(() => calculateTripCharges(recordCharges(), source)).toThrow(message);
});

test("a delivery is the same charge source when only its trip's version moved on", () => {
  const charged = chargeSource();
  expect(isSameChargeSource(chargeSource({ version: 7 }), charged)).toBe(true);
  // Each of these has a difference besides the version: a label, a quantity, or merely the order
  // of the lines, which counts as well.
  for (const changed of [
    chargeSource({ version: 7, customer: { ...charged.customer, label: "Santos & Sons" } }),
    chargeSource({ version: 7, lines: [sand, { ...gravel, quantityMilli: 3000 }] }),
    chargeSource({ version: 7, lines: [gravel, sand] }),
  ]) {
    expect(isSameChargeSource(changed, charged)).toBe(false);
  }
});
