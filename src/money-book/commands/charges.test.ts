/*
 * Exercises the first recording of a trip's charges through `applyExpenseCommand`. One accepted
 * charge, `charged`, serves as the starting book, and `chargeOf` builds later attempts against it.
 * The tests cover the stored record and its amounts, the refusals, and what counts as the same
 * request sent again.
 */
import { expect, test } from "vitest";
import {
  at,
  bookOf,
  chargeSource,
  COMPANY,
  driver,
  event,
  recordCharges,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import type { RecordCharges } from "../model/commands";
import type { ChargeSource } from "../model/snapshots";

const charged = event(recordCharges(), 60, { chargeTrip: chargeSource() });
/**
 * Has its own request ID and expects revision 1, the state after `charged`, so by default it fails
 * only because the trip is already charged.
 */
const chargeOf = (command: Partial<RecordCharges>, source: Partial<ChargeSource> = {}, seconds = 90) =>
  event(recordCharges({ requestId: "charge-2", expectedRevision: 1, ...command }), seconds, {
    chargeTrip: chargeSource(source),
  });

// Quantities are in thousandths: 2500 is 2.5 tonnes, and at 10,000 centavos each that makes
// 25,000. Four loads at 20,000 make 80,000, so the total is 105,000 without hauling.
test("a charge review keeps its amounts with the delivery they were computed from", () => {
  const book = bookOf([charged]);
  expect(book.charges).toEqual([
    {
      lines: [
        {
          sourceLineId: "line-1",
          label: "Sand",
          unit: "tonne",
          quantityMilli: 2500,
          rateCentavos: 10_000,
          amountCentavos: 25_000,
        },
        {
          sourceLineId: "line-2",
          label: "Gravel",
          unit: "load",
          quantityMilli: 4000,
          rateCentavos: 20_000,
          amountCentavos: 80_000,
        },
      ],
      haulingCentavos: 0,
      totalCentavos: 105_000,
      id: "charge-1",
      companyId: COMPANY,
      tripId: "trip-1",
      source: chargeSource(),
      command: recordCharges(),
      by: "office-1",
      at: at(60),
    },
  ]);
  // The book must survive being written as JSON and read back with nothing lost or changed.
  expect(parseExpenseBook(JSON.parse(JSON.stringify(book)), COMPANY)).toEqual(book);
  // Recording must leave the caller's own delivery object unfrozen; `charged` is shared by the
  // tests of this file.
  expect(Object.isFrozen(charged.chargeTrip)).toBe(false);
});

// The command without its delivery reuses the ID of `charged`, yet the absent delivery is what
// gets reported, so that check comes before the comparison of repeated requests. The second trip
// with the same report shows that the report is guarded apart from the trip.
test.each<[string, ReturnType<typeof chargeOf>, string]>([
  ["a driver", { ...chargeOf({}), actor: driver }, "Office review required"],
  ["a command without its delivery", event(recordCharges(), 90), "Confirmed charge source required"],
  [
    "another company's delivery",
    chargeOf({}, { companyId: "south" }),
    "Only confirmed trips in this company can be charged.",
  ],
  [
    "a book that moved on, even by another trip's expense",
    chargeOf({ tripId: "trip-2", expectedRevision: 0 }, { id: "trip-2" }),
    "Local costs or charges changed. Read local records before confirming.",
  ],
  ["a second review of the trip", chargeOf({}), "already has a charge review"],
  [
    "a second trip for the same delivery report",
    chargeOf(
      { tripId: "trip-2" },
      {
        id: "trip-2",
        report: { id: "report-trip-1", companyId: COMPANY, tripId: "trip-2", confirmed: true },
      },
    ),
    "already has a charge review",
  ],
  [
    "a time before the latest event",
    chargeOf({ tripId: "trip-2" }, { id: "trip-2" }, 59),
    "Charge review cannot precede existing local evidence",
  ],
])("refuses %s", (_name, refused, message) => {
  expect(() => applyExpenseCommand(bookOf([charged]), refused)).toThrow(message);
});

test("the same review sent again changes nothing, and any other under its id is refused", () => {
  const expense = event(submitExpense(), 70, { trip: trip() });
  const book = bookOf([charged, expense]);
  // The time is not part of a charge's signature, so the repeat at 500 seconds is recognised.
  // `toBe` demands the very same book object, even though an expense has moved the revision on
  // since.
  expect(applyExpenseCommand(book, { ...charged, at: at(500) })).toBe(book);
  // The same rates in reverse order, or a new label on the site, already make a different request.
  for (const reused of [
    { ...charged, command: recordCharges({ rates: recordCharges().rates.toReversed() }) },
    { ...charged, chargeTrip: chargeSource({ site: { ...chargeSource().site, label: "Makati tower" } }) },
  ]) {
    expect(() => applyExpenseCommand(book, reused)).toThrow(
      "Request ID reused with different expense details",
    );
  }
});
