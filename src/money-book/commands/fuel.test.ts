import { expect, test } from "vitest";
import {
  allocateFuel,
  bookOf,
  event,
  owner,
  reverseFuel,
  reviewExpense,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { applyExpenseCommand, parseExpenseBook } from "../book/book";
import { MAX_REVERSAL_EVENTS } from "../book/limits";
import type { MoneyBook } from "../book/money-book";
import { activeFuelAllocations, fuelAllocationBalance } from "../costs/fuel-history";
import type { AllocateFuel, ReverseFuel } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { ExpenseRecord } from "../model/records";

/** ₱1,500 of diesel for trip 1, approved at second 60. */
const approved = bookOf([event(submitExpense(), 0, { trip: trip() }), event(reviewExpense(), 60)]);

const line = {
  tripId: "trip-2",
  amountCentavos: 100,
  requestId: "s",
  by: "office-1",
  at: "2027-03-01T01:01:00.000Z",
  note: "n",
};
const reversal = {
  allocationRequestId: "s",
  tripId: "trip-2",
  requestId: "r",
  by: "owner-1",
  at: line.at,
  reason: "x",
};

const to = (trips: string[], amountPesos = "100") => trips.map((tripId) => ({ tripId, amountPesos }));
const numbered = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, place) => `trip-${first + place}`);

function split(overrides: Partial<AllocateFuel> = {}, seconds = 100): MoneyEvent<AllocateFuel> {
  const command = allocateFuel(overrides);
  return event(command, seconds, {
    allocationTrips: command.lines.map(({ tripId }) => trip({ id: tripId })),
  });
}

function unsplit(overrides: Partial<ReverseFuel> = {}, seconds = 200): MoneyEvent<ReverseFuel> {
  const command = reverseFuel(overrides);
  return event(command, seconds, { actor: owner, trip: trip({ id: command.tripId, active: false }) });
}

const after = (...events: MoneyEvent[]) =>
  events.reduce((book, next) => applyExpenseCommand(book, next), approved);
const fuelOf = (book: MoneyBook) => book.records[0]!;

test("fuel is split to the last centavo, taken back line by line, and split again", () => {
  const once = after(split({ lines: to(["trip-1", "trip-2"], "750") }));
  expect(fuelAllocationBalance(fuelOf(once))).toEqual({
    allocatedCentavos: 150_000,
    remainingCentavos: 0,
    split: true,
  });
  const centavo = split({ requestId: "split-2", expectedVersion: 3, lines: to(["trip-3"], "0.01") });
  expect(() => applyExpenseCommand(once, centavo)).toThrow("Allocation exceeds the remaining fuel balance.");

  const back = applyExpenseCommand(once, unsplit());
  expect(() => applyExpenseCommand(back, unsplit({ requestId: "unsplit-2", expectedVersion: 4 }))).toThrow(
    "Original allocation unavailable or already reversed.",
  );
  const again = applyExpenseCommand(
    back,
    split({ requestId: "split-2", expectedVersion: 4, lines: to(["trip-2"], "0.01") }, 200),
  );
  expect(fuelOf(again)).toMatchObject({ version: 5, fuelAllocations: [{}, {}, {}], fuelReversals: [{}] });
  expect(activeFuelAllocations(fuelOf(again)).map(({ requestId, tripId }) => [requestId, tripId])).toEqual([
    ["split-1", "trip-1"],
    ["split-2", "trip-2"],
  ]);
  expect(parseExpenseBook(again, "north")).toEqual(again);
});

test("an expense stays split after its last line was taken back", () => {
  expect(fuelAllocationBalance(fuelOf(approved)).split).toBe(false);
  expect(fuelAllocationBalance(fuelOf(after(split(), unsplit())))).toEqual({
    allocatedCentavos: 0,
    remainingCentavos: 150_000,
    split: true,
  });
});

test("one expense reaches 20 trips at a time", () => {
  const fifteen = after(split({ lines: to(numbered(1, 15), "1") }));
  const more = (last: number) =>
    split({ requestId: "split-2", expectedVersion: 3, lines: to(numbered(16, last), "1") });
  expect(activeFuelAllocations(fuelOf(applyExpenseCommand(fifteen, more(20))))).toHaveLength(20);
  expect(() => applyExpenseCommand(fifteen, more(21))).toThrow("Local fuel target capacity reached.");
});

test("a history ends before it could not be read any more", () => {
  const spent = Array.from({ length: MAX_REVERSAL_EVENTS }, (_, place) => ({
    ...line,
    requestId: `s-${place}`,
  }));
  const reversals = spent.map(({ requestId }) => ({
    ...reversal,
    allocationRequestId: requestId,
    requestId: `r-${requestId}`,
  }));
  const record = { ...fuelOf(approved), fuelAllocations: spent, fuelReversals: reversals };
  expect(fuelAllocationBalance(record).remainingCentavos).toBe(150_000);
  expect(() => applyExpenseCommand({ ...approved, records: [record] }, split())).toThrow(
    "Local fuel target capacity reached.",
  );
});

const other = trip({ id: "trip-2", companyId: "south" });
test.each<[string, MoneyEvent, string]>([
  ["no trips", split({ lines: [] }), "Choose 1 to 20 fuel allocation trips."],
  ["21 trips", split({ lines: to(numbered(1, 21)) }), "Choose 1 to 20 fuel allocation trips."],
  [
    "a trip twice",
    split({ lines: to(["trip-2", "trip-2"]) }),
    "A trip can appear only once in an allocation.",
  ],
  [
    "nothing for a trip",
    split({ lines: to(["trip-2"], "0.00") }),
    "Every fuel allocation must be greater than",
  ],
  ["a blank note", split({ note: " " }), "Allocation note is required"],
  ["no version", split({ expectedVersion: 0 }), "Invalid expense version"],
  ["missing trips", event(allocateFuel(), 100), "Allocation trips unavailable"],
  [
    "the same trip's facts twice",
    { ...split({ lines: to(["trip-2", "trip-3"]) }), allocationTrips: [trip(), trip()] },
    "Duplicate allocation trip context",
  ],
  ["a trip not asked for", { ...split(), allocationTrips: [trip()] }, "Allocation trip unavailable in this"],
  ["another company's trip", { ...split(), allocationTrips: [other] }, "Allocation trip unavailable in this"],
  [
    "a trip that is over",
    { ...split(), allocationTrips: [trip({ id: "trip-2", active: false })] },
    "Allocation trip unavailable in this company",
  ],
  ["an unknown expense", split({ expenseId: "expense-9" }), "Fuel source unavailable"],
  [
    "an old version",
    split({ expectedVersion: 1 }),
    "Fuel source changed. Read local records before allocating.",
  ],
  ["a split before the approval", split({}, 59), "Allocation cannot precede source approval or earlier"],
  ["the office's reversal", event(reverseFuel(), 200, { trip: trip() }), "Owner correction required"],
  ["a reversal for no reason", unsplit({ reason: "" }), "Correction reason is required"],
  [
    "a reversal without its trip",
    { ...unsplit(), trip: trip() },
    "Correction trip unavailable in this company",
  ],
  ["a reversal of nothing", unsplit({ expectedVersion: 2 }), "Original allocation unavailable or already"],
])("refuses %s", (_name, refused, message) => {
  expect(() => after(refused)).toThrow(message);
});

test("a later change needs the new version, a free trip and a time after the last one", () => {
  const book = after(split());
  const refuse = (next: MoneyEvent, message: string) =>
    expect(() => applyExpenseCommand(book, next)).toThrow(message);
  refuse(unsplit({ expectedVersion: 2 }), "Fuel source changed. Read local records before correcting.");
  refuse(unsplit({}, 99), "Correction cannot precede earlier fuel history");
  refuse(
    split({ requestId: "split-2", expectedVersion: 3 }),
    "This fuel source already has an allocation for that trip.",
  );
  expect(applyExpenseCommand(book, split({}, 500))).toBe(book);
  refuse(split({ note: "Other" }), "Request ID reused with different expense details");
});

test.each<[string, Partial<ExpenseRecord>, string]>([
  ["a pending expense", { status: "pending" }, "Choose an approved fuel expense."],
  ["a toll", { category: "toll" }, "Choose an approved fuel expense."],
  ["an empty list", { fuelAllocations: [] }, "Invalid fuel allocation history"],
  ["more reversals than lines", { fuelReversals: [reversal] }, "Invalid fuel reversal history"],
  ["a line twice", { fuelAllocations: [line, line] }, "Duplicate or invalid fuel line"],
  [
    "a line for nothing",
    { fuelAllocations: [{ ...line, amountCentavos: 0 }] },
    "Duplicate or invalid fuel line",
  ],
  ["a line at no time", { fuelAllocations: [{ ...line, at: "today" }] }, "Invalid fuel allocation time"],
  [
    "a reversal of another line",
    { fuelAllocations: [line], fuelReversals: [{ ...reversal, tripId: "trip-3" }] },
    "Invalid or duplicate fuel reversal",
  ],
  [
    "a reversal before its line",
    { fuelAllocations: [line], fuelReversals: [{ ...reversal, at: "2027-03-01T01:00:59.999Z" }] },
    "Invalid fuel reversal time",
  ],
  [
    "two lines for one trip",
    { fuelAllocations: [line, { ...line, requestId: "s2" }] },
    "Duplicate or invalid active fuel target",
  ],
  [
    "more than the expense",
    { fuelAllocations: [{ ...line, amountCentavos: 150_001 }] },
    "Fuel allocations exceed source amount",
  ],
])("a stored history with %s is not read", (_name, overrides, message) => {
  expect(() => fuelAllocationBalance({ ...fuelOf(approved), ...overrides })).toThrow(message);
});
