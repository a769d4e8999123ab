/*
 * Exercises the owner's corrections of a trip's charges through `applyExpenseCommand`, on books
 * that `bookOf` builds from a list of events. Nearly every book starts with the same charge of
 * 105,000 centavos, and the corrections are laid over it in order, each naming the revision and
 * version it was based on. The tests cover the chain of totals, the refusals, stale reads,
 * corrections that leave the total alone, and the repeat of a request.
 */
import { expect, test } from "vitest";
import {
  at,
  bookOf,
  chargeSource,
  COMPANY,
  correctCharges,
  event,
  owner,
  recordCharges,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import type { CorrectCharges } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { ChargeSource } from "../model/snapshots";

const charged = event(recordCharges(), 60, { chargeTrip: chargeSource() });
/**
 * `command` changes what the owner asks for and `source` changes the delivery sent with it, so a
 * test can make the two disagree with the charge separately.
 */
const correctionOf = (
  command: Partial<CorrectCharges> = {},
  source: Partial<ChargeSource> = {},
  seconds = 90,
) => event(correctCharges(command), seconds, { actor: owner, chargeTrip: chargeSource(source) });
/**
 * Follows the charge and one correction, so it expects revision 2 of the book and version 2 of the
 * charges, at 120 seconds, after the first correction's 90.
 */
const second = (command: Partial<CorrectCharges>) =>
  correctionOf({ requestId: "correction-2", expectedRevision: 2, expectedVersion: 2, ...command }, {}, 120);
const firstRates = recordCharges().rates;

test("corrections form a chain: each keeps the total that it replaces", () => {
  // With the first rates back, 300 pesos of hauling adds 30,000 to 105,000 and gives 135,000,
  // which is 50,000 above the 85,000 it replaces.
  const separate = { haulingMode: "separate", haulingPesos: "300" } as const;
  const book = bookOf([charged, correctionOf(), second({ ...separate, rates: firstRates })]);
  expect(book.charges?.[0]?.totalCentavos).toBe(105_000);
  expect(book.chargeCorrections).toMatchObject([
    { version: 2, previousTotalCentavos: 105_000, totalCentavos: 85_000, deltaCentavos: -20_000 },
    { version: 3, previousTotalCentavos: 85_000, totalCentavos: 135_000, deltaCentavos: 50_000 },
  ]);
  // `Object.keys` keeps insertion order, so this fixes the order of the stored fields too: the
  // amounts come first because `apply` spreads them first.
  expect(Object.keys(book.chargeCorrections![0]!)).toEqual([
    "lines",
    "haulingCentavos",
    "totalCentavos",
    "id",
    "companyId",
    "chargeId",
    "tripId",
    "version",
    "previousTotalCentavos",
    "deltaCentavos",
    "command",
    "by",
    "at",
  ]);
  expect(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)).toEqual(book);
});

// Each event differs from an acceptable first correction in one respect, so the message shows
// which rule refused it. The time of 59 seconds is one second before the charge.
test.each<[string, MoneyEvent, string]>([
  [
    "office staff",
    event(correctCharges(), 90, { chargeTrip: chargeSource() }),
    "Only the owner can correct charges.",
  ],
  ["no reason", correctionOf({ reason: "" }), "Correction reason is required (up to 240 characters)."],
  ["version 0", correctionOf({ expectedVersion: 0 }), "Invalid charge version"],
  ["an unknown charge", correctionOf({ chargeId: "charge-2" }), "Original charge review unavailable"],
  ["another trip's charge", correctionOf({ tripId: "trip-2" }), "Original charge review unavailable"],
  [
    "a trip that moved on",
    correctionOf({}, { version: 4 }),
    "Original charge source changed. Read its preserved history.",
  ],
  ["a missing rate", correctionOf({ rates: [] }), "Enter a rate for every confirmed material line."],
  [
    "a version that was not read",
    correctionOf({ expectedVersion: 2 }),
    "Charges or costs changed. Read local records before correcting.",
  ],
  [
    "a time before the latest event",
    correctionOf({}, {}, 59),
    "Correction cannot precede existing local evidence",
  ],
  [
    "a new reason alone",
    correctionOf({ rates: firstRates }),
    "Charge correction has no changed rates or hauling.",
  ],
])("refuses %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(bookOf([charged]), refused)).toThrow(message);
});

test("a correction holds for the book and the version that the owner read", () => {
  const stale = "Charges or costs changed. Read local records before correcting.";
  const book = bookOf([charged, correctionOf()]);
  expect(() => applyExpenseCommand(book, second({ expectedVersion: 1 }))).toThrow(stale);
  // An expense of an unrelated trip moves the book on but leaves the charges at version 2, so here
  // it is the revision alone that is stale.
  const elsewhere = event(submitExpense({ tripId: "trip-9" }), 100, { trip: trip({ id: "trip-9" }) });
  expect(() => applyExpenseCommand(applyExpenseCommand(book, elsewhere), second({}))).toThrow(stale);
});

test("the way hauling is charged can change alone, and the first rates can return", () => {
  // Total and difference stay as they were, yet the changed hauling mode is enough for the
  // correction to be accepted.
  const none = correctionOf({ rates: firstRates, haulingMode: "none" });
  expect(bookOf([charged, none]).chargeCorrections?.[0]?.deltaCentavos).toBe(0);
  // Rates are compared with those now in force, not with the original ones, so going back to the
  // first rates counts as a change.
  const back = bookOf([charged, correctionOf(), second({ rates: firstRates })]);
  expect(back.chargeCorrections?.[1]?.totalCentavos).toBe(105_000);
});

test("the same correction sent at another time is another request", () => {
  const book = bookOf([charged, correctionOf()]);
  expect(applyExpenseCommand(book, correctionOf())).toBe(book);
  // The time is part of a correction's signature, so one second's difference under the same
  // request ID is refused.
  expect(() => applyExpenseCommand(book, { ...correctionOf(), at: at(91) })).toThrow(
    "Request ID reused with different expense details",
  );
});
