import { expect, test } from "vitest";
import {
  allocateFuel,
  bookOf,
  chargeSource,
  COMPANY,
  correctCharges,
  driver,
  event,
  office,
  owner,
  recordCharges,
  reviewExpense,
  setCoverage,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import type { MoneyBook } from "../book/money-book";
import { COST_CATEGORIES } from "../money";
import { summarizeTripExpenses, visibleExpenses } from "./trip-expenses";
import { tripChargeMargin } from "./trip-margin";

const delivery = { actor: owner, chargeTrip: chargeSource() };
const trips = { trip: trip(), allocationTrips: [trip(), trip({ id: "trip-2" })] };
const lines = [
  { tripId: "trip-1", amountPesos: "1000" },
  { tripId: "trip-2", amountPesos: "400" },
];
const toll = { category: "toll", amountPesos: "80" } as const;

/** Fuel for ₱1,500 split to two trips, one toll pending and one rejected, and a charge corrected to ₱850. */
const book = bookOf([
  event(submitExpense(), 0, { actor: driver, trip: trip() }),
  event(reviewExpense(), 1),
  event(allocateFuel({ lines }), 2, trips),
  event(submitExpense({ requestId: "toll-1", ...toll }), 3, trips),
  event(submitExpense({ requestId: "toll-2", ...toll }), 4, trips),
  event(reviewExpense({ requestId: "review-2", expenseId: "toll-2", decision: "rejected" }), 5),
  event(recordCharges({ expectedRevision: 6 }), 6, delivery),
  event(correctCharges({ expectedRevision: 7 }), 7, delivery),
]);
const charge = book.charges![0]!;
const correction = book.chargeCorrections![0]!;

test("a trip's margin is its corrected charge less its approved costs", () => {
  expect(tripChargeMargin(book, office, "trip-1")).toEqual({
    sheet: charge,
    effectiveCharges: {
      lines: correction.lines,
      haulingCentavos: 0,
      totalCentavos: 85_000,
    },
    effectiveCommand: recordCharges({
      requestId: "correction-1",
      expectedRevision: 7,
      rates: correction.command.rates,
      note: correction.command.reason,
    }),
    chargeVersion: 2,
    corrections: [correction],
    approvedCentavos: 100_000,
    marginCentavos: -15_000,
    pendingCount: 1,
    missingCategories: COST_CATEGORIES,
    completeness: "provisional",
    source: "local_sample",
  });
});

test("a summary counts each trip's share, whether or not the trip was charged", () => {
  const none = { count: 0, amountCentavos: 0 };
  const one = (amountCentavos: number) => ({ count: 1, amountCentavos });
  expect(summarizeTripExpenses(book, office, "trip-1")).toEqual({
    companyId: COMPANY,
    tripId: "trip-1",
    recordCount: 3,
    approved: one(100_000),
    pending: one(8000),
    rejected: one(8000),
    categories: [
      { category: "fuel", approved: one(100_000), pending: none, rejected: none },
      { category: "toll", approved: none, pending: one(8000), rejected: one(8000) },
    ],
    margin: tripChargeMargin(book, office, "trip-1"),
    costCoverage: "unknown",
    source: "local_expense_claims",
  });
  expect(summarizeTripExpenses(book, office, "trip-2")).toMatchObject({
    recordCount: 1,
    approved: one(40_000),
    margin: null,
  });
});

test("a margin is checked once every kind of cost is accounted for", () => {
  const coverage = COST_CATEGORIES.map((category, index) => {
    const decision = { requestId: `coverage-${index}`, category, expectedRevision: index + 1 };
    return event(setCoverage({ ...decision, state: "not_applicable" }), index + 1, trips);
  });
  const checked = bookOf([event(recordCharges(), 0, delivery), ...coverage]);
  expect(summarizeTripExpenses(checked, office, "trip-1")).toMatchObject({
    margin: { marginCentavos: 105_000, missingCategories: [], completeness: "costs_checked" },
    costCoverage: "complete",
  });
});

test("the trip's own records are enough for its margin and its summary", () => {
  const more = bookOf([
    ...book.events,
    event(submitExpense({ requestId: "other", tripId: "trip-9" }), 8, { trip: trip({ id: "trip-9" }) }),
    event(recordCharges({ requestId: "other-charge", tripId: "trip-9", expectedRevision: 9 }), 9, {
      chargeTrip: chargeSource({ id: "trip-9" }),
    }),
  ]);
  expect(summarizeTripExpenses(more, office, "trip-1")).toEqual(
    summarizeTripExpenses(book, office, "trip-1"),
  );
});

test.each<[string, Partial<MoneyBook>, string]>([
  ["another company's charge", { charges: [{ ...charge, companyId: "south" }] }, "Invalid or duplicate"],
  ["a charge twice", { charges: [charge, charge] }, "Invalid or duplicate saved charges"],
  [
    "two charges for one delivery report",
    {
      charges: [
        charge,
        {
          ...charge,
          id: "charge-2",
          command: { ...charge.command, requestId: "charge-2" },
          tripId: "trip-2",
          source: { ...charge.source, id: "trip-2" },
        },
      ],
    },
    "Invalid or duplicate saved charges",
  ],
  [
    "a changed total",
    { charges: [{ ...charge, totalCentavos: 1 }] },
    "Saved charge amounts do not match their source",
  ],
  ["a correction of nothing", { charges: [] }, "Orphan or duplicate charge correction"],
  [
    "a correction twice",
    { chargeCorrections: [correction, correction] },
    "Orphan or duplicate charge correction",
  ],
  [
    "a broken chain",
    { chargeCorrections: [{ ...correction, version: 3 }] },
    "Invalid linked charge correction",
  ],
])("%s anywhere in the book refuses the margin of every trip", (_name, changes, message) => {
  expect(() => tripChargeMargin({ ...book, ...changes }, office, "trip-9")).toThrow(message);
});

test("drivers see their own claims without their fuel's history, and no totals", () => {
  expect(visibleExpenses(book, owner)).toEqual(book.records);
  const [claim, ...others] = visibleExpenses(book, driver);
  expect(others).toEqual([]);
  expect(claim).toMatchObject({ id: "expense-1", version: 3, decision: { status: "approved" } });
  expect(claim).not.toHaveProperty("fuelAllocations");
  for (const read of [tripChargeMargin, summarizeTripExpenses]) {
    expect(() => read(book, driver, "trip-1")).toThrow("Office review required");
    expect(() => read(book, office, "trip/1")).toThrow("Invalid expense identifier");
  }
});
