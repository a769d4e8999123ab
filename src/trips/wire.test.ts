/*
 * Checks how a request to change a trip becomes stored text and values for the server, and how
 * replies, stored outcomes, list queries and list pages are read. Sample requests go through
 * `tripInput` or `tripReceiptCommand`, and the command that comes out is the yardstick for
 * `tripSaved` and `tripReceipt`. The tests don't depend on each other's order; they share only
 * constant samples and small builders.
 */
import { expect, test } from "vitest";
import {
  assignment,
  cancellation,
  COMPANY,
  creation,
  id,
  ID,
  listedTrip,
  TRIP,
} from "../../test-support/records/trip-requests";
import { tripClientPage, tripList } from "./list";
import { tripReceipt, tripSaved, tripReceiptCommand, tripInput, type TripRequest } from "./wire";

/**
 * The message of a refusal on shape alone. A bad quantity or a blank reason has a message of its
 * own, so the rows below can tell the two kinds of refusal apart.
 */
const ONLY_SHAPE = "invalid_request";
const definition = {
  customerId: id(2),
  siteId: id(3),
  truckId: id(4),
  lines: [{ id: id(5), materialId: id(6), quantity: "2.5" }],
};

const write = { company: COMPANY, request: id(1) };
const transition = { ...write, trip: TRIP };

// A row holds a request, its arguments for the server, the body that a receipt must repeat, and
// the outcome. A transition must end one version above the one that the office saw: an assignment
// at version 1 ends at 2. The third row takes the highest version that can be expected,
// 2,147,483,646, so its outcome is 2,147,483,647.
test.each([
  [creation(), { ...write, definition }, definition, { tripId: null, version: 1, state: "draft" }],
  [
    assignment(),
    { ...transition, expected_version: 1, driver: id(7) },
    { tripId: TRIP, expectedVersion: 1, action: "assign", driverId: id(7), reason: null },
    { tripId: TRIP, version: 2, state: "assigned" },
  ],
  [
    assignment({ driverId: null, expectedVersion: 2_147_483_646 }),
    { ...transition, expected_version: 2_147_483_646, driver: null },
    { tripId: TRIP, expectedVersion: 2_147_483_646, action: "assign", driverId: null, reason: null },
    { tripId: TRIP, version: 2_147_483_647, state: "assigned" },
  ],
  [
    cancellation(),
    { ...transition, expected_version: 2, reason: " Rain " },
    { tripId: TRIP, expectedVersion: 2, action: "cancel", driverId: null, reason: " Rain " },
    { tripId: TRIP, version: 3, state: "cancelled" },
  ],
])("%j has one outcome, and one text to be stored", (request, args, expected_body, expected) => {
  // Assigning and cancelling share one operation name, so in a receipt it is the expected body
  // that tells them apart.
  const operation = request.action === "create" ? "create_trip" : "transition_trip";
  // The company goes in as upper case and must come out as `COMPANY`, since receipts are compared
  // with that spelling.
  expect(tripInput(COMPANY.toUpperCase(), request)).toEqual({
    body: JSON.stringify(request),
    snapshot: request,
    command: { args, receipt: { ...write, operation, expected_body }, expected },
  });
});

/**
 * Builds a creation with one line per argument, each laid over a valid default. Ids follow the
 * place, 10, 11 and so on, so two lines collide only when a change sets the same id. No arguments
 * give an empty list.
 */
const lines = (...changes: object[]) =>
  creation({
    definition: {
      ...creation().command.definition,
      lines: changes.map((change, place) => ({
        id: id(10 + place),
        materialId: id(6),
        quantity: "1",
        ...change,
      })),
    },
  });

// A driver of null is a valid assignment without a driver, but undefined is refused: the office
// has to say which it means. Version 2,147,483,647 is refused because its outcome would be one
// higher still.
test.each([
  ["an unknown action", { ...assignment(), action: "confirm" }, ONLY_SHAPE],
  ["a member of its own", { ...assignment(), note: "" }, ONLY_SHAPE],
  ["the members of another action", assignment({ reason: "Rain" } as never), ONLY_SHAPE],
  ["no word on the driver", assignment({ driverId: undefined as never }), ONLY_SHAPE],
  ["a version beyond the last", assignment({ expectedVersion: 2_147_483_647 }), ONLY_SHAPE],
  ["a version of no trip", assignment({ expectedVersion: 0 }), ONLY_SHAPE],
  ["an id that is none", assignment({ tripId: "trip-1" }), ONLY_SHAPE],
  ["no reason", cancellation({ reason: null as never }), ONLY_SHAPE],
  ["a blank reason", cancellation({ reason: "  " }), "Invalid text"],
  ["a reason too long", cancellation({ reason: "x".repeat(501) }), "Invalid text"],
  ["no lines", lines(), ONLY_SHAPE],
  ["too many lines", lines(...Array.from({ length: 51 }, () => ({}))), ONLY_SHAPE],
  ["a line twice", lines({ id: ID(10) }, { id: id(10) }), ONLY_SHAPE],
  ["nothing to carry", lines({ quantity: "0" }), "Invalid quantity for unit"],
  ["four decimals", lines({ quantity: "1.2345" }), "Use a plain quantity with up to three decimals"],
  ["nothing at all", undefined, ONLY_SHAPE],
])("a request with %s is refused", (_, request, message) => {
  expect(() => tripInput(COMPANY, request as TripRequest)).toThrow(message);
});

const created = tripReceiptCommand(COMPANY, creation());
const cancelled = tripReceiptCommand(COMPANY, cancellation());
const outcome = { tripId: TRIP, version: 3, state: "cancelled" };

test("a reply counts only when it is the one to this write", () => {
  expect(tripSaved({ ...outcome, tripId: TRIP.toUpperCase() }, cancelled)).toEqual(outcome);
  // The server chooses the id of a new trip, so a creation accepts whichever id comes back, but
  // still only at version 1 and as a draft.
  expect(tripSaved({ tripId: id(9), version: 1, state: "draft" }, created)).toMatchObject({
    tripId: id(9),
  });
  // The cancellation expected version 2, so its reply must name this trip, version 3 and the
  // cancelled state. Each record here breaks just one of these.
  const others = [
    null,
    { ...outcome, tripId: id(9) },
    { ...outcome, version: 2 },
    { ...outcome, state: "draft" },
  ];
  for (const other of others) expect(() => tripSaved(other, cancelled)).toThrow(ONLY_SHAPE);
  expect(() => tripSaved({ tripId: id(9), version: 2, state: "draft" }, created)).toThrow(ONLY_SHAPE);
});

test("a stored outcome is taken for this very write alone", () => {
  const { expected_body: input, operation } = cancelled.receipt;
  // The ids are in upper case and the members of the input are in reverse order. Neither may
  // matter: ids are compared once parsed, and inputs as canonical JSON.
  const stored = {
    userId: ID(8),
    companyId: COMPANY.toUpperCase(),
    requestId: ID(1),
    operation,
    input: Object.fromEntries(Object.entries(input).toReversed()),
    result: outcome,
  };
  // Null means that nothing is stored for the request. That is an answer and not an error, so it
  // must not throw.
  expect(tripReceipt(null, cancelled)).toBeNull();
  expect(tripReceipt(stored, cancelled)).toEqual({
    userId: id(8),
    companyId: COMPANY,
    requestId: id(1),
    operation,
    input,
    result: outcome,
  });
  // Each change alone must make the receipt useless, even the text "2" for the number 2 or an
  // additional null member. The user is absent from this list because `tripReceipt` only parses
  // that id; the workflow compares it.
  for (const other of [
    { companyId: id(1) },
    { requestId: id(2) },
    { operation: "create_trip" },
    { input: { ...input, reason: "Rain" } },
    { input: { ...input, expectedVersion: "2" } },
    { input: { ...input, note: null } },
    { input: undefined },
    { result: { ...outcome, version: 4 } },
  ])
    expect(() => tripReceipt({ ...stored, ...other }, cancelled)).toThrow(ONLY_SHAPE);
});

// An empty query starts at the beginning with 50 trips to a page. Null marks a query that must be
// refused.
test.each([
  ["", { afterId: null, pageSize: 50 }],
  [`afterId=${ID(1)}&pageSize=7`, { afterId: id(1), pageSize: 7 }],
  ["kind=truck", null],
  ["pageSize=51", null],
])("the list query %j", (text, query) => {
  const parse = () => tripList(COMPANY, new URLSearchParams(text));
  if (query) expect(parse()).toEqual({ companyId: COMPANY, ...query });
  else expect(parse).toThrow(ONLY_SHAPE);
});

const line = listedTrip(0).lines[0]!;
/**
 * State and reason belong together: the rows below refuse either one without the other. In a page
 * the reason loses its outer spaces, while a label keeps them.
 */
const gone = { state: "cancelled", cancellationReason: " Rain " };

// The changes are laid over a valid listed trip, and null means that the page is refused.
// Quantities count thousandths, so 3000 is three whole pieces, while the sample line's own
// quantity is no whole number of pieces.
test.each<[string, object, object | null]>([
  ["a draft", {}, { customer: { label: " North Builder " } }],
  ["an assigned trip without a driver", { state: "assigned" }, { driverId: null }],
  ["a cancelled trip", { ...gone, driverId: ID(7) }, { driverId: id(7), cancellationReason: "Rain" }],
  ["whole pieces", { lines: [{ ...line, unit: "piece", quantityMilli: 3000 }] }, {}],
  ["a trip of another company", { companyId: id(1) }, null],
  ["a reported trip", { state: "reported" }, null],
  ["a draft with a driver", { driverId: id(7) }, null],
  ["a reason without a cancellation", { cancellationReason: "Rain" }, null],
  ["a cancellation without a reason", { state: "cancelled" }, null],
  ["a blank reason", { ...gone, cancellationReason: " " }, null],
  ["a truck of nobody", { truck: { id: id(4), label: "ABC 123" } }, null],
  ["a blank label", { site: { id: id(3), label: " " } }, null],
  ["a label too long", { site: { id: id(3), label: "x".repeat(161) } }, null],
  ["half a piece", { lines: [{ ...line, unit: "piece" }] }, null],
  ["an unknown unit", { lines: [{ ...line, unit: "kg" }] }, null],
  ["a line twice", { lines: [line, line] }, null],
  ["no lines", { lines: [] }, null],
])("%s in a page", (_, changes, result) => {
  const query = { companyId: COMPANY, afterId: null, pageSize: 50 };
  const parse = () => tripClientPage({ records: [listedTrip(1, changes)], nextAfterId: null }, query);
  // Only the named members are compared, so an empty result still demands that the trip is read
  // under its id.
  if (result) expect(parse()).toMatchObject({ records: [{ id: id(1), ...result }], nextAfterId: null });
  else expect(parse).toThrow();
});
