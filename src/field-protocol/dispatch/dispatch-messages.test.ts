import { expect, test } from "vitest";
import { broken } from "../../../test-support/broken";
import { createTrip, definition, dispatch } from "../../../test-support/records/dispatch";
import { uuid } from "../../../test-support/records/field";
import { at, COMPANY } from "../../../test-support/records/money";
import type { DispatchCommand } from "./commands";
import { parseDispatchRequest, parseDispatchResult } from "./dispatch-messages";

const line = createTrip(1).lines[0]!;
const { workDate: _workDate, ...firstCreateTrip } = createTrip(1);
const reschedule = {
  kind: "schedule-trip",
  tripId: "trip-1",
  expectedScheduleVersion: 0,
  workDate: null,
} as const;
const cancel = { kind: "cancel-trip", tripId: "trip-1", expectedVersion: 2, reason: "Rain" } as const;
const assign = { kind: "assign-trip", tripId: "trip-1", expectedVersion: 2, driverId: null } as const;
const split = {
  kind: "create-remainder",
  tripId: "trip-1",
  expectedVersion: 4,
  childId: uuid(2),
} as const;
const setup = {
  kind: "save-setup",
  recordId: uuid(3),
  expectedVersion: 0,
  definition: definition(),
} as const;

const lines = (changes: object, count = 1) =>
  Array.from({ length: count }, (_, index) => ({ ...line, id: uuid(index), ...changes }));
const withQuantity = (quantity: string) => createTrip(1, { lines: lines({ quantity }) });

test.each<[string, unknown]>([
  ["a trip without a day", dispatch(createTrip(1))],
  ["a trip of the first protocol", dispatch(firstCreateTrip, { protocol: 1 })],
  ["a request id in capitals", dispatch(assign, { requestId: "ABCDEF00-0000-4000-A000-00000000000F" })],
  ["an older record's id", dispatch({ ...setup, recordId: "customer-1", expectedVersion: 3 })],
  ["a quantity that only the trip rules refuse", dispatch(withQuantity("0"))],
  ["50 lines", dispatch(createTrip(1, { lines: lines({}, 50) }))],
  ["a reason of 500 characters", dispatch({ ...cancel, reason: "x".repeat(500) })],
  ["the last version", dispatch({ ...assign, expectedVersion: 2_147_483_646 })],
])("takes %s, as a copy of its own", (_name, request) => {
  const parsed = parseDispatchRequest(request);
  expect(parsed).toEqual(request);
  expect(parsed).not.toBe(request);
});

test.each<[string, unknown, string]>([
  ["a later protocol", { ...dispatch(assign), protocol: 3 }, "unsupported"],
  ["no protocol", { ...dispatch(assign), protocol: "2" }, "invalid"],
  ["a member too many", { ...dispatch(assign), sentAt: at(0) }, "invalid"],
  ["a company that is no id", dispatch(assign, { companyId: "north east" }), "Invalid ID"],
  [
    "a request id that is not random",
    dispatch(assign, { requestId: uuid(1).replace("-4", "-1") }),
    "invalid",
  ],
  ["an unknown kind", dispatch({ ...assign, kind: "constructor" } as unknown as DispatchCommand), "invalid"],
  ["a day in the first protocol", dispatch(createTrip(1), { protocol: 1 }), "invalid"],
  ["a missing day in the second", dispatch(firstCreateTrip), "invalid"],
  ["a schedule in the first protocol", dispatch(reschedule, { protocol: 1 }), "invalid"],
  ["a day that does not exist", dispatch({ ...reschedule, workDate: "2027-02-29" }), "invalid"],
  ["a new record under an older id", dispatch({ ...setup, recordId: "customer-1" }), "invalid"],
  ["a new trip under an older id", dispatch(createTrip(1, { tripId: "trip-1" })), "invalid"],
  ["a remainder under an older id", dispatch({ ...split, childId: "trip-2" }), "invalid"],
  ["a record that nobody saw", dispatch(createTrip(1, { truck: { id: "t", version: 0 } })), "invalid"],
  ["51 lines", dispatch(createTrip(1, { lines: lines({}, 51) })), "invalid"],
  ["a line twice", dispatch(createTrip(1, { lines: [line, line] })), "invalid"],
  ["a reason of 501 characters", dispatch({ ...cancel, reason: "x".repeat(501) }), "invalid"],
  ["a reason with a space after it", dispatch({ ...cancel, reason: "Rain " }), "invalid"],
  ["a version past the last", dispatch({ ...assign, expectedVersion: 2_147_483_647 }), "invalid"],
  ...["01", "1.", ".5", "1.2345", "1234567", "-1"].map((quantity): [string, unknown, string] => [
    `the quantity ${quantity}`,
    dispatch(withQuantity(quantity)),
    "invalid",
  ]),
])("refuses %s", (_name, request, reason) => {
  expect(() => parseDispatchRequest(request)).toThrow(reason);
});

test.each<DispatchCommand>([setup, createTrip(1), reschedule, assign, cancel, split])(
  "every place in a request of $kind is checked",
  (command) => {
    for (const request of broken(dispatch(command))) {
      expect(() => parseDispatchRequest(request), JSON.stringify(request)).toThrow(/^(invalid|Invalid ID)$/);
    }
  },
);

const receipt = {
  protocol: 2,
  companyId: COMPANY,
  userId: "office-1",
  requestId: uuid(900),
  committedAt: at(5),
};

test.each<[DispatchCommand, object]>([
  [setup, { recordId: uuid(3), version: 1, childId: null }],
  [createTrip(1), { recordId: uuid(1), version: 1, childId: null }],
  [reschedule, { recordId: "trip-1", version: 1, childId: null }],
  [assign, { recordId: "trip-1", version: 3, childId: null }],
  [cancel, { recordId: "trip-1", version: 3, childId: null }],
  [split, { recordId: "trip-1", version: 5, childId: uuid(2) }],
])("a receipt of $kind answers its request alone", (command, outcome) => {
  const request = parseDispatchRequest(dispatch(command));
  const good = { ...receipt, kind: command.kind, ...outcome };
  const parse = (reply: unknown) => parseDispatchResult(reply, request, "office-1");
  expect(parse({ status: "committed", receipt: good })).toEqual({ status: "committed", receipt: good });
  for (const reply of broken({ status: "committed", receipt: good })) {
    expect(() => parse(reply), JSON.stringify(reply)).toThrow("invalid");
  }
  for (const wrong of [{ version: 9 }, { childId: uuid(9) }, { committedAt: "2027-03-01T01:00:00Z" }]) {
    expect(() => parse({ status: "committed", receipt: { ...good, ...wrong } })).toThrow("invalid");
  }
  expect(parse({ status: "not_found" })).toEqual({ status: "not_found" });
  expect(() => parse({ status: "not_found", receipt: good })).toThrow("invalid");
});
