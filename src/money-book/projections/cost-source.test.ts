/*
 * Checks what the office sees of an expense or of a trip's cost checklist, and which answers the
 * reading side refuses. One expense is taken through submission, approval and a fuel split, and
 * the book of each stage is kept for reading. The later tables take a valid answer from these
 * books, change a part of it and expect the parser to reject it. The projection ends in that same
 * parser, so the refusals hold for both sides.
 */
import { expect, test } from "vitest";
import {
  allocateFuel,
  bookOf,
  COMPANY,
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
import { parseCostSourceDetail, parseCostSourceRequest, type CostSourceView } from "../messages/cost-source";
import { projectCostSource } from "./cost-source";

const asked = (view: CostSourceView, sourceId: string) =>
  ({ protocol: 1, companyId: COMPANY, view, sourceId }) as const;
const expenseAsked = asked("expense", "expense-1");
const tripAsked = asked("trip", "trip-1");
/**
 * Reads as the office with the default trip; tests of refusals call `projectCostSource` directly
 * when they need another actor, trip or company.
 */
const read = (book: MoneyBook, request: ReturnType<typeof asked> = expenseAsked) =>
  projectCostSource(book, office, trip(), request);

/**
 * Applying a command leaves the earlier book as it was, so `pending`, `approved` and `split` stay
 * readable side by side, at revisions 1, 2 and 3.
 */
const pending = bookOf([event(submitExpense(), 0, { trip: trip() })]);
const approved = applyExpenseCommand(pending, event(reviewExpense(), 60));
const split = applyExpenseCommand(
  approved,
  event(allocateFuel(), 100, { allocationTrips: [trip({ id: "trip-2" })] }),
);

test("an expense is shown with its split, from its approval on", () => {
  // The fuel balance belongs to approved fuel alone, so a pending expense has null there, not a
  // balance of zero.
  expect(read(pending).expense).toMatchObject({ status: "pending", version: 1, fuel: null });
  expect(read(approved).expense?.fuel).toEqual({
    split: false,
    allocatedCentavos: 0,
    remainingCentavos: 150_000,
    lines: [],
  });
  // Of 150,000 centavos, 50,000 went to trip-2, which leaves 100,000. The trip shown is still the
  // one the expense was made for.
  expect(read(split)).toEqual({
    ...expenseAsked,
    userId: "office-1",
    role: "office",
    revision: 3,
    trip: { id: "trip-1", active: true },
    expense: {
      id: "expense-1",
      tripId: "trip-1",
      authorId: "office-1",
      category: "fuel",
      status: "approved",
      version: 3,
      amountCentavos: 150_000,
      paymentClaim: "company_funds",
      description: "Diesel",
      incurredDate: "2027-03-01",
      attachmentCount: 0,
      fuel: {
        split: true,
        allocatedCentavos: 50_000,
        remainingCentavos: 100_000,
        lines: [{ requestId: "split-1", tripId: "trip-2", amountCentavos: 50_000 }],
      },
    },
    checklist: null,
  });
  // After the reversal no line is active, yet `split` stays true: it tells that a split was made,
  // not that one still counts.
  const back = event(reverseFuel(), 200, { actor: owner, trip: trip({ id: "trip-2" }) });
  expect(read(applyExpenseCommand(split, back)).expense?.fuel).toMatchObject({ split: true, lines: [] });
});

test("a trip's checklist keeps the reason of a decision that no longer holds", () => {
  const decision = event(setCoverage({ expectedRevision: 2 }), 70, { trip: trip() });
  const decided = applyExpenseCommand(approved, decision);
  // A new fuel claim after the decision is what makes the decision stale; the request id must
  // differ from that of the first expense.
  const claim = submitExpense({ requestId: "expense-2" });
  const changed = applyExpenseCommand(decided, event(claim, 80, { trip: trip() }));
  // The categories come in the order of COST_CATEGORIES, so index 1 is fuel and index 0 is
  // material.
  const fuelIn = (book: MoneyBook) => read(book, tripAsked).checklist?.categories[1];
  const costs = { category: "fuel", approvedCentavos: 150_000, reason: "All receipts are in" };
  expect(fuelIn(decided)).toEqual({ ...costs, state: "complete", stale: false, pendingCount: 0 });
  // The new claim raises the pending count but not the approved amount. The state falls back to
  // unknown, while the reason stays for the office to read.
  expect(fuelIn(changed)).toEqual({ ...costs, state: "unknown", stale: true, pendingCount: 1 });
  // Nobody has decided on material, so there is no reason to keep.
  expect(read(changed, tripAsked).checklist?.categories[0]?.reason).toBeNull();
});

test("only the office reads, and only what belongs together", () => {
  const south = trip({ companyId: "south" });
  // Unknown sources, a trip that isn't the expense's own and a company that differs on either side
  // get the same answer. The last case passes null as the answer and is still "forbidden", so the
  // role is judged before the answer's form.
  for (const refused of [
    () => read(approved, asked("expense", "expense-9")),
    () => read(approved, asked("trip", "trip-2")),
    () => projectCostSource(approved, office, trip({ id: "trip-2" }), expenseAsked),
    () => projectCostSource(approved, office, south, expenseAsked),
    () => projectCostSource(approved, office, trip(), { ...expenseAsked, companyId: "south" }),
    () => parseCostSourceDetail(null, expenseAsked, "driver-1", "driver"),
  ]) {
    expect(refused).toThrow("forbidden");
  }
  // A driver is stopped by the check of the actor, which has its own message, although the trip
  // and the company match.
  expect(() => projectCostSource(approved, driver, trip(), expenseAsked)).toThrow("Office review required");
  for (const wrong of [
    { ...expenseAsked, view: "collection" },
    { ...expenseAsked, protocol: "1" },
    { ...expenseAsked, more: 1 },
    { ...expenseAsked, sourceId: "a b" },
  ]) {
    expect(() => parseCostSourceRequest(wrong)).toThrow("invalid_request");
  }
});

/**
 * Valid answers to start from. The non-null assertions hold because `split` has approved fuel and
 * the checklist is asked for by trip.
 */
const detail = read(split);
const expense = detail.expense!;
const fuel = expense.fuel!;
const checklist = read(approved, tripAsked).checklist!;
const [first, ...others] = checklist.categories;
/**
 * The helpers replace the named members and copy the rest, so that a refusal comes from the change
 * under test.
 */
const withExpense = (change: object) => ({ ...detail, expense: { ...expense, ...change } });
const withFuel = (change: object) => withExpense({ fuel: { ...fuel, ...change } });
const withFirst = (change: object) => ({
  ...read(approved, tripAsked),
  checklist: { ...checklist, categories: [{ ...first, ...change }, ...others] },
});

// Some changes keep part of the arithmetic right on purpose. Allocating 1 and leaving 149,999
// still makes 150,000, but the line says 50,000. The repeated line is halved to 25,000, so the two
// still add up to 50,000 and the repetition is what is refused.
test.each<[string, object, string]>([
  ["for somebody else", { ...detail, userId: "office-2" }, "unavailable"],
  ["for another role", { ...detail, role: "owner" }, "unavailable"],
  ["with an unclear trip", { ...detail, trip: { id: "trip-1", active: "yes" } }, "unavailable"],
  ["with a checklist beside the expense", { ...detail, checklist }, "unavailable"],
  ["with more than it should say", { ...detail, extra: 1 }, "invalid_request"],
  ["with four photos", withExpense({ attachmentCount: 4 }), "invalid_request"],
  ["with a blank description", withExpense({ description: " " }), "description is required (up to 240"],
  ["on a day that never was", withExpense({ incurredDate: "2027-02-30" }), "Enter a real incurred date."],
  ["of a toll with a split", withExpense({ category: "toll" }), "invalid_request"],
  ["of approved fuel without a balance", withExpense({ fuel: null }), "invalid_request"],
  ["of unsplit fuel with lines", withFuel({ split: false }), "invalid_request"],
  [
    "whose lines don't add up",
    withFuel({ allocatedCentavos: 1, remainingCentavos: 149_999 }),
    "invalid_request",
  ],
  ["whose balance doesn't add up", withFuel({ remainingCentavos: 1 }), "invalid_request"],
  [
    "with a trip twice",
    withFuel({ lines: [1, 2].map(() => ({ ...fuel.lines[0], amountCentavos: 25_000 })) }),
    "invalid_request",
  ],
])("an answer %s is refused", (_name, wrong, message) => {
  expect(() => parseCostSourceDetail(wrong, expenseAsked, "office-1", "office")).toThrow(message);
});

// The changes go to material, which has no approved costs and no decision here. Calling it toll
// therefore repeats the later toll entry, and "complete" claims costs that aren't there. A missing
// reason is null, so an empty one is refused.
test.each<[string, object, string]>([
  ["a category twice", { category: "toll" }, "invalid_request"],
  ["a stale status that still counts", { stale: true, state: "not_applicable" }, "invalid_request"],
  ["a complete category without costs", { state: "complete" }, "invalid_request"],
  ["a blank reason", { reason: "" }, "reason is required (up to 240 characters)."],
])("a checklist with %s is refused", (_name, change, message) => {
  expect(() => parseCostSourceDetail(withFirst(change), tripAsked, "office-1", "office")).toThrow(message);
});
