/*
 * Checks the parsing of the context that an action's form receives: the trips, cash expenses and
 * photos it offers. Most cases build a valid context with `context`, change one thing through
 * overrides and let `parse` hold it against the intent and the detail that the same reader gets of
 * one stored expense. The driver cash cases go through the request and response parsers instead.
 * Refusals are told apart by their message.
 */
import { expect, test } from "vitest";
import {
  bookOf,
  COMPANY,
  event,
  office,
  owner,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import type { ExpenseAttachment } from "../costs/photos";
import type { ActorFacts } from "../model/snapshots";
import { projectCostSource } from "../projections/cost-source";
import { parseActionContext, parseActionContextRequest, parseActionContextResponse } from "./action-context";
import type { ActionIntent, SourceAction } from "./source-actions";

/**
 * The repeated digit gives two photos with different ids and hashes in the right form.
 */
const photos = ["a", "b"].map<ExpenseAttachment>((digit) => ({
  id: `${digit.repeat(8)}-0000-4000-8000-000000000000`,
  sha256: digit.repeat(64),
  bytes: 1200,
  mime: "image/jpeg",
}));
/**
 * The expense carries both photos, so a review has to offer exactly these. The book holds one
 * event, which matches the `revision: 1` in `context`.
 */
const book = bookOf([event(submitExpense({ attachments: photos }), 0, { trip: trip() })]);
const detailFor = (reader: ActorFacts) =>
  projectCostSource(book, reader, trip(), {
    protocol: 1,
    companyId: COMPANY,
    view: "expense",
    sourceId: "expense-1",
  });

const intent = (action: SourceAction): ActionIntent => ({ view: "expense", sourceId: "expense-1", action });
/**
 * The overrides are spread last, so a case can replace a member that the intent set, such as the
 * action, or add one that doesn't belong.
 */
const context = (action: SourceAction, overrides: object = {}) => ({
  protocol: 1,
  companyId: COMPANY,
  userId: "office-1",
  role: "office",
  revision: 1,
  ...intent(action),
  trips: [],
  cashExpenses: [],
  attachments: [],
  ...overrides,
});
/**
 * The labels are all the same, so only the ids tell the trips apart.
 */
const tripChoices = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `trip-${index}`, label: "Santos Builders" }));
/**
 * Without `mostTrips` the parser's own limit applies: 50 trips pass and 51 are refused, while a
 * limit of 500 lets 51 through.
 */
const parse = (action: SourceAction, overrides: object = {}, reader = office, mostTrips?: number) =>
  parseActionContext(context(action, overrides), intent(action), detailFor(reader), mostTrips);

test("takes what the form of an action needs", () => {
  const trips = { trips: tripChoices(50) };
  expect(parse("review", { attachments: photos })).toEqual(context("review", { attachments: photos }));
  expect(parse("allocate-fuel", trips)).toEqual(context("allocate-fuel", trips));
  expect(parse("allocate-fuel", { trips: tripChoices(51) }, office, 500).trips).toHaveLength(51);
  // The context has to name the same user and role as the reader, so the owner case changes both
  // together.
  const asOwner = { userId: "owner-1", role: "owner" };
  expect(parse("reverse-fuel", asOwner, owner)).toMatchObject(asOwner);
});

// Each row has one reason to fail. The photo that is none comes twice to keep the count at two, so
// the id is what gets refused. The last row needs no override, because `parse` reads as the office
// by default and the reversal is refused for that role.
test.each<[string, SourceAction, string, object]>([
  ["another revision", "allocate-fuel", "unavailable", { revision: 2 }],
  ["another action", "allocate-fuel", "unavailable", { action: "review" }],
  ["another reader", "allocate-fuel", "unavailable", { userId: "office-2" }],
  ["a further member", "allocate-fuel", "invalid_request", { note: "" }],
  ["a photo too few", "review", "unavailable", { attachments: [photos[0]] }],
  ["photos without a review", "allocate-fuel", "unavailable", { attachments: photos }],
  ["a photo that is none", "review", "Invalid photo identifier", { attachments: [{}, {}] }],
  ["trips without a split", "review", "unavailable", { attachments: photos, trips: tripChoices(1) }],
  ["too many trips", "allocate-fuel", "unavailable", { trips: tripChoices(51) }],
  ["a trip twice", "allocate-fuel", "unavailable", { trips: [...tripChoices(1), ...tripChoices(1)] }],
  [
    "a trip with more",
    "allocate-fuel",
    "invalid_request",
    { trips: [{ ...tripChoices(1)[0], active: true }] },
  ],
  [
    "a trip without a name",
    "allocate-fuel",
    "Trip is required (up to 240 characters).",
    { trips: [{ id: "trip-1", label: " " }] },
  ],
  ["a reversal by the office", "reverse-fuel", "forbidden", {}],
])("refuses %s", (_name, action, message, overrides) => {
  expect(() => parse(action, overrides)).toThrow(message);
});

test("offers a driver's cash expenses from their approval on", () => {
  const request = parseActionContextRequest({
    protocol: 1,
    companyId: COMPANY,
    view: "driver-cash",
    sourceId: "driver-1",
    action: "record-driver-cash",
  });
  // One centavo is the smallest amount that passes. Version 2 stands for an approved expense, and
  // version 1 is refused below.
  const expense = { id: "expense-1", tripId: "trip-1", description: "Diesel", amountCentavos: 1, version: 2 };
  // Returns a function, so that `toThrow` can run the parser itself. Spreading the request after
  // the review context replaces its view, source and action, which the answer must share with the
  // request.
  const answer = (overrides: object) => () =>
    parseActionContextResponse(
      { ...context("review"), ...request, cashExpenses: [{ ...expense, ...overrides }] },
      request,
      "office-1",
      "office",
    );
  expect(answer({})().cashExpenses).toEqual([expense]);
  expect(answer({ version: 1 })).toThrow("unavailable");
  expect(answer({ amountCentavos: 0 })).toThrow("unavailable");
  expect(answer({ description: "" })).toThrow("Expense is required (up to 240 characters).");
});

test("a driver reads no context", () => {
  const request = { protocol: 1, companyId: COMPANY, ...intent("review") } as const;
  // The answer is empty, yet the expected refusal is "forbidden": the driver's role must be judged
  // before the missing members are.
  expect(() => parseActionContextResponse({}, request, "driver-1", "driver")).toThrow("forbidden");
});
