/*
 * Follows checklist decisions from the command to what the office reads. Claims and reviews build
 * a book, decisions are applied to it through applyExpenseCommand, and tripCostChecklist or
 * attributedExpenses shows the outcome. Applying a command returns another book and leaves the old
 * one usable, so several tests branch from one book. Claims are posted at second 0, reviews at 60
 * and most decisions at 900, because a decision may not be older than the book's latest record.
 */
import { expect, test } from "vitest";
import {
  allocateFuel,
  at,
  bookOf,
  driver,
  event,
  office,
  owner,
  reverseFuel,
  reviewExpense,
  setCoverage,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand } from "../book/book";
import type { MoneyBook } from "../book/money-book";
import { attributedExpenses } from "../costs/cost-attribution";
import type { SetCoverage } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { ExpenseRecord } from "../model/records";
import { tripCostChecklist } from "../views/cost-checklist";

/**
 * Gives every decision made by decide its own request id. With a fixed id, the second decision in
 * a book would count as the same request again.
 */
let asked = 0;

/** The book after one more decision on the costs as they are. */
function decide(book: MoneyBook, overrides: Partial<SetCoverage> = {}): MoneyBook {
  // The revision defaults to that of the given book, since apply refuses any other. The overrides
  // come last, so a test can replace it.
  const command = setCoverage({
    requestId: `coverage-${++asked}`,
    expectedRevision: book.revision,
    ...overrides,
  });
  // The trip follows the command's trip id, or the check would refuse it. It is inactive
  // throughout, so these tests also show that a decision doesn't need an active trip.
  return applyExpenseCommand(
    book,
    event(command, 900, { trip: trip({ id: command.tripId, active: false }) }),
  );
}

/**
 * The request id of a claim becomes the id of its expense, which is how review finds it below.
 */
const claim = (id: string, overrides: Partial<Parameters<typeof submitExpense>[0]> = {}) =>
  event(submitExpense({ requestId: id, ...overrides }), 0, { trip: trip() });
const review = (id: string, decision: "approved" | "rejected" = "approved") =>
  event(reviewExpense({ requestId: `review-${id}`, expenseId: id, decision }), 60);

/**
 * The category is listed even when the trip has no costs in it, so the lookup finds an entry.
 */
const fuel = (book: MoneyBook, tripId = "trip-1") =>
  tripCostChecklist(book, office, tripId).categories.find(({ category }) => category === "fuel")!;

test("a trip without costs has nothing accounted for, until the office says that there are none", () => {
  const empty = bookOf([]);
  const checklist = tripCostChecklist(empty, office, "trip-1");
  expect(checklist).toMatchObject({ complete: false, resolvedCount: 0 });
  expect(checklist.categories[0]).toEqual({
    category: "material",
    state: "unknown",
    stale: false,
    approvedCentavos: 0,
    pendingCount: 0,
  });
  // Each decision raises the revision, so the next one has to be made on the book that the last
  // one returned.
  const decided = checklist.categories.reduce(
    (book, { category }) => decide(book, { category, state: "not_applicable" }),
    empty,
  );
  expect(tripCostChecklist(decided, office, "trip-1")).toMatchObject({ complete: true, resolvedCount: 7 });
  // Decisions are kept by trip and category, so those for trip-1 settle nothing for trip-2.
  expect(tripCostChecklist(decided, office, "trip-2").resolvedCount).toBe(0);
  expect(() => tripCostChecklist(decided, driver, "trip-1")).toThrow("Office review required");
});

test("a decision holds for the costs it was made on", () => {
  const one = bookOf([claim("b"), review("b")]);
  const complete = decide(one);
  // The basis spells out id, version, status and amount of each expense. The version is 2 because
  // submission writes 1 and the review adds 1.
  expect(complete.coverage?.[0]?.basis).toBe('[[["b",2,"approved",150000]],[["b",2]]]');
  expect(fuel(complete)).toMatchObject({ state: "complete", stale: false, approvedCentavos: 150_000 });
  expect(() => decide(complete)).toThrow("This checklist status is already recorded for the current costs.");

  // A toll claim raises the book's revision but leaves the fuel basis as it was, so the fuel
  // decision still holds.
  const withToll = applyExpenseCommand(complete, claim("toll", { category: "toll" }));
  expect(fuel(withToll).stale).toBe(false);
  const pending = applyExpenseCommand(complete, claim("B"));
  // A new fuel claim changes the basis. The state falls back to unknown, yet the old decision is
  // still handed out beside it.
  expect(fuel(pending)).toMatchObject({ state: "unknown", stale: true, pendingCount: 1, decision: {} });
  expect(() => decide(pending)).toThrow("Review pending claims before confirming this category.");
  // The rejected claim adds no money, as the 150,000 below show, but it is part of the basis, so a
  // fresh decision is needed.
  const again = decide(applyExpenseCommand(pending, review("B", "rejected")));
  // Capitals come before small letters, whatever the device's language.
  expect(again.coverage?.[1]?.basis).toBe(
    '[[["B",2,"rejected",150000],["b",2,"approved",150000]],[["B",2],["b",2]]]',
  );
  expect(fuel(again)).toMatchObject({ state: "complete", approvedCentavos: 150_000, pendingCount: 0 });
  // Going back to unknown is a decision too. It is accepted on an unchanged basis because the
  // state differs.
  expect(fuel(decide(again, { state: "unknown" }))).toMatchObject({ state: "unknown", stale: false });
});

test("split fuel counts against the trips that share it, and makes their decisions stale", () => {
  const whole = bookOf([claim("expense-1"), review("expense-1")]);
  const decided = decide(decide(whole), { tripId: "trip-2", state: "not_applicable" });
  const split = applyExpenseCommand(
    decided,
    event(allocateFuel(), 950, { allocationTrips: [trip({ id: "trip-2" })] }),
  );
  // Pairs each amount with the trip it is charged to, which after a split is the sharing trip and
  // not that of the claim.
  const amounts = (book: MoneyBook) =>
    ["trip-1", "trip-2", "trip-3"].map((id) =>
      attributedExpenses(book, id).map((expense) => [expense.tripId, expense.amountCentavos]),
    );
  expect(amounts(whole)).toEqual([[["trip-1", 150_000]], [], []]);
  // The split takes the whole 150,000 away from trip-1. Trip-2 is charged 50,000, and the rest
  // shows under none of the three trips asked for.
  expect(amounts(split)).toEqual([[], [["trip-2", 50_000]], []]);
  expect([fuel(split).stale, fuel(split, "trip-2").stale]).toEqual([true, true]);

  const back = applyExpenseCommand(
    split,
    event(reverseFuel(), 950, { actor: owner, trip: trip({ id: "trip-2" }) }),
  );
  // Reversing the share doesn't hand the cost back to trip-1.
  expect(amounts(back)).toEqual([[], [], []]);
  // Trip-2 is at 0 again, just as when its decision was made, but the decision stays stale: the
  // basis tells a reversed share from no cost at all.
  expect(fuel(back, "trip-2")).toMatchObject({ state: "unknown", stale: true, approvedCentavos: 0 });
});

/**
 * This book stands at revision 2 with its last record at second 60. Both matter for the table
 * below, where second 60 is still accepted and 59 is too early.
 */
const approved = bookOf([claim("expense-1"), review("expense-1")]);
test.each<[string, Partial<SetCoverage>, Partial<MoneyEvent<SetCoverage>>, string]>([
  ["no reason", { reason: "" }, {}, "Checklist reason is required"],
  ["an unknown status", { state: "partial" as never }, {}, "Choose a valid checklist category and status."],
  ["a wrong revision", { expectedRevision: -1 }, {}, "Invalid checklist revision"],
  [
    "another trip's facts",
    {},
    { trip: trip({ id: "trip-2" }) },
    "Checklist trip unavailable in this company",
  ],
  ["an older book", { expectedRevision: 1 }, {}, "Costs changed. Read local records before confirming"],
  ["an earlier time", {}, { at: at(59) }, "Checklist cannot precede its cost evidence"],
  ["costs that are not there", { category: "toll" }, {}, "No approved costs recorded. Keep Missing or"],
  ["costs that are there", { state: "not_applicable" }, {}, "Approved costs conflict with Not applicable."],
])("refuses a decision with %s", (_name, overrides, facts, message) => {
  // Each row spoils one thing in an otherwise acceptable command or in the facts around it, so the
  // message shows which rule refused it.
  const command = setCoverage({ expectedRevision: 2, ...overrides });
  const refused = event(command, 60, { trip: trip(), ...facts });
  expect(() => applyExpenseCommand(approved, refused)).toThrow(message);
});

test.each<[string, (record: ExpenseRecord) => ExpenseRecord[], string]>([
  ["an expense twice", (record) => [record, record], "Invalid expense summary source"],
  ["a foreign expense", (record) => [{ ...record, companyId: "south" }], "Invalid expense summary source"],
  [
    "an unknown category",
    (record) => [{ ...record, category: "x" as never }],
    "Invalid expense summary state",
  ],
  [
    "a split toll",
    (record) => [{ ...record, category: "toll", fuelReversals: [] }],
    "Choose an approved fuel expense.",
  ],
])("costs are not counted from a book with %s", (_name, records, message) => {
  // The records are swapped directly, as no command would write them. No expense belongs to
  // trip-9, so the errors prove that all records are checked and not just those of the trip asked
  // for.
  const book = { ...approved, records: records(approved.records[0]!) };
  expect(() => attributedExpenses(book, "trip-9")).toThrow(message);
});

test("a stored decision that the costs contradict is not shown", () => {
  const book = decide(approved);
  const [decision] = book.coverage!;
  // Only the state is altered. The basis still matches the costs, so the decision can't pass as
  // merely stale and the view has to refuse it.
  const stored = (state: string) => ({ ...book, coverage: [{ ...decision!, state: state as never }] });
  expect(() => fuel(stored("partial"))).toThrow("Invalid saved checklist status");
  expect(() => fuel(stored("not_applicable"))).toThrow("Checklist conflicts with current cost evidence");
});
