/*
 * Checks which actions each kind of record offers to its reader, and which selections and intents
 * are refused as malformed. Small event lists build a book, a projection turns one record of it
 * into a detail, and sourceActions reads its answer from that detail. The event constants are
 * shared between rows, so a change to one shifts several expectations. The last two tests go to
 * the parsers directly, without a book.
 */
import { expect, test } from "vitest";
import {
  allocateFuel,
  bookOf,
  cashDriver,
  collectionFacts,
  COMPANY,
  customer,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordReimbursement,
  reviewCollection,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import type { MoneyEvent } from "../model/events";
import type { ActorFacts } from "../model/snapshots";
import { projectCostSource } from "../projections/cost-source";
import { projectMoneySource } from "../projections/money-source";
import { parseActionIntent, sourceActions, sourceRequest } from "./source-actions";

/**
 * The amount of 1000 pesos is the measure for the later steps: both fuel splits and the repayment
 * count against it.
 */
const claimed = event(submitExpense({ amountPesos: "1000", paymentClaim: "personal_funds" }), 0, {
  actor: driver,
  trip: trip(),
});
const approved = event(reviewExpense(), 0);
/**
 * Splitting 300 of the 1000 pesos leaves 700, so more can be allocated. Splitting 1000 leaves
 * nothing, and only the reversal remains.
 */
const split = (amountPesos: string) =>
  event(allocateFuel({ lines: [{ tripId: "trip-2", amountPesos }] }), 0, {
    allocationTrips: [trip({ id: "trip-2" })],
  });
/**
 * The total equals the whole expense, so nothing remains to pay back and the action disappears.
 */
const paid = event(recordReimbursement({ totalReimbursedPesos: "1000" }), 0, { cashDriver: cashDriver() });
const collected = event(submitCollection(), 0, { actor: driver, ...collectionFacts() });
const taken = event(reviewCollection(), 0, collectionFacts());

/**
 * `active` sets the trip only as it stands at reading. The events keep the facts they were made
 * with, so false describes a trip that ended after the claim or collection was sent.
 */
function read(
  events: MoneyEvent[],
  view: string,
  sourceId: string,
  active = true,
  reader: ActorFacts = office,
) {
  const book = bookOf(inOrder(events));
  const request = sourceRequest(COMPANY, { view, sourceId });
  return request.view === "expense" || request.view === "trip"
    ? projectCostSource(book, reader, trip({ active }), request)
    : projectMoneySource(
        book,
        reader,
        {
          driver: cashDriver(),
          collectionTrip: collectionFacts({ active }).collectionTrip,
          customer: customer(),
          expenseTrip: trip({ active }),
        },
        request,
      );
}

// The reads run while this table is built, before any row's test starts, so a projection that
// throws stops the whole file and not one row.
test.each<[string, ReturnType<typeof read>, string[]]>([
  ["a claim on a running trip", read([claimed], "expense", "expense-1"), ["review"]],
  ["a claim on a trip that is over", read([claimed], "expense", "expense-1", false), []],
  ["approved fuel", read([claimed, approved], "expense", "expense-1", false), ["allocate-fuel"]],
  [
    "fuel split in part, for the owner",
    read([claimed, approved, split("300")], "expense", "expense-1", true, owner),
    ["allocate-fuel", "reverse-fuel"],
  ],
  [
    "fuel split in part, for the office",
    read([claimed, approved, split("300")], "expense", "expense-1"),
    ["allocate-fuel"],
  ],
  [
    "fuel split whole, for the owner",
    read([claimed, approved, split("1000")], "expense", "expense-1", true, owner),
    ["reverse-fuel"],
  ],
  ["a cost checklist", read([], "trip", "trip-1", false), ["set-coverage"]],
  ["a collection", read([collected], "collection", "collection-1"), ["review-collection"]],
  ["a collection on a trip that is over", read([collected], "collection", "collection-1", false), []],
  ["a reviewed collection", read([collected, taken], "collection", "collection-1"), []],
  ["a cash entry", read([collected, taken], "cash", "collection-review-1"), ["record-driver-cash"]],
  ["a driver who never had cash", read([], "driver-cash", "driver-1"), ["record-driver-cash"]],
  [
    "an expense to pay back",
    read([claimed, approved], "reimbursement", "expense-1"),
    ["record-reimbursement"],
  ],
  ["an expense that is paid back", read([claimed, approved, paid], "reimbursement", "expense-1"), []],
])("offers the actions of %s", (_name, detail, actions) => {
  // The comparison includes order: allocate-fuel has to come before reverse-fuel.
  expect(sourceActions(detail)).toEqual(actions);
});

test("an intent names an action of its view", () => {
  const intent = { view: "driver-cash", sourceId: "driver-1", action: "record-driver-cash" };
  expect(parseActionIntent(intent)).toEqual(intent);
  // Each entry overrides or extends the valid intent. "constructor" is there because plain objects
  // inherit that name, so the lookup has to accept own keys alone. The company id fails as a fifth
  // key.
  for (const wrong of [
    { view: "trip", action: "review" },
    { view: "cash", action: "record-reimbursement" },
    { view: "customer" },
    { view: "constructor" },
    { sourceId: "driver 1" },
    { companyId: COMPANY },
  ]) {
    expect(() => parseActionIntent({ ...intent, ...wrong })).toThrow("invalid_request");
  }
});

test("a selection names a record and nothing else", () => {
  // The customer selection has the right keys and fails on its view. The last one is refused for
  // its extra key, although an intent has exactly these three.
  for (const selection of [
    null,
    { view: "customer", sourceId: "customer-1" },
    { view: "cash", sourceId: "cash-1", action: "record-driver-cash" },
  ]) {
    expect(() => sourceRequest(COMPANY, selection)).toThrow("invalid_request");
  }
});
