/*
 * Checks how a charge is worked out from its review and its chain of corrections, and that a
 * damaged chain is refused. One sound book with two corrections serves as the base, and the bad
 * chains are made by altering, dropping or reordering its steps.
 */
import { expect, test } from "vitest";
import {
  at,
  bookOf,
  chargeSource,
  correctCharges,
  event,
  owner,
  recordCharges,
} from "../../../test-support/records/money";
import type { ChargeCorrection } from "../model/records";
import { correctionAsReview } from "./charge-calculation";
import { effectiveChargeReview } from "./effective-charge";

const facts = { actor: owner, chargeTrip: chargeSource() };
const reviewed = bookOf([event(recordCharges(), 0, facts)]);
/**
 * Brings back the review's own rates. That is still a change, because a correction is compared
 * with the step just before it.
 */
const later = {
  requestId: "correction-2",
  expectedRevision: 2,
  expectedVersion: 2,
  rates: recordCharges().rates,
};
/**
 * The times 0, 60 and 120 leave room for a step at 59 that comes too early.
 */
const book = bookOf([
  event(recordCharges(), 0, facts),
  event(correctCharges(), 60, facts),
  event(correctCharges(later), 120, facts),
]);
const charge = book.charges![0]!;
const [first, second] = book.chargeCorrections as [ChargeCorrection, ChargeCorrection];

test("a charge stands as its latest correction left it", () => {
  expect(effectiveChargeReview(reviewed, reviewed.charges![0]!)).toMatchObject({
    amounts: { totalCentavos: 105_000 },
    command: recordCharges(),
    version: 1,
    corrections: [],
  });
  // The review is version 1 and each correction adds one, hence 3. Amounts and command come from
  // the last step alone.
  const { lines, haulingCentavos, totalCentavos } = second;
  expect(effectiveChargeReview(book, charge)).toEqual({
    amounts: { lines, haulingCentavos, totalCentavos },
    command: correctionAsReview(second.command, charge.source),
    version: 3,
    corrections: [first, second],
  });
});

/**
 * Everything about this step fits the chain: version 3 follows 2, the previous total is right and
 * the difference is 0. So it gets through the link, time and amount checks, and only the rule
 * against empty corrections can refuse it.
 */
const unchanged: ChargeCorrection = {
  ...first,
  id: "again",
  version: 3,
  previousTotalCentavos: first.totalCentavos,
  deltaCentavos: 0,
  command: { ...first.command, requestId: "again", expectedVersion: 2 },
};
const badLink = "Invalid linked charge correction";
const badAmounts = "Correction amounts do not match preserved source";
// Links are checked before times, and times before amounts. A repeated step fails on its version,
// which is 2 where 3 is due. For two steps under one id, the request id is changed along with it,
// so that nothing but the repeated id is wrong.
test.each<[string, ChargeCorrection[], string]>([
  ["a missing step", [second], badLink],
  ["steps out of order", [second, first], badLink],
  ["a step twice", [first, first], badLink],
  [
    "two steps under one id",
    [first, { ...second, id: first.id, command: { ...second.command, requestId: first.id } }],
    badLink,
  ],
  ["another company's step", [{ ...first, companyId: "south" }], badLink],
  ["another trip's step", [{ ...first, tripId: "trip-2" }], badLink],
  ["a time that is none", [{ ...first, at: "2027-03-01" }], "Invalid correction chronology"],
  ["a time before the step before", [first, { ...second, at: at(59) }], "Invalid correction chronology"],
  ["another previous total", [{ ...first, previousTotalCentavos: 1 }], badAmounts],
  ["another difference", [{ ...first, deltaCentavos: 20_000 }], badAmounts],
  [
    "another line",
    [{ ...first, lines: [first.lines[0]!, { ...first.lines[1]!, label: "Sand" }] }],
    badAmounts,
  ],
  ["a step that changes nothing", [first, unchanged], "Charge correction has no changed rates or hauling."],
])("refuses a stored chain with %s", (_name, chargeCorrections, message) => {
  // The sound chain is remembered now. The damaged one must be checked all the same.
  effectiveChargeReview(book, charge);
  // The copied book may still hold steps that were checked before. `second` alone was checked
  // against version 2, but here it meets version 1, so it is checked again and refused.
  expect(() => effectiveChargeReview({ ...book, chargeCorrections }, charge)).toThrow(message);
});
