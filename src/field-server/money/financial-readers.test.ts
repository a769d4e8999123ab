/*
 * Opens records and begins actions on them the way a member of the office does, against one
 * prepared book that holds an example of each kind. `readersDesk` translates the ids of that book
 * and picks the reader that fits the view. The first tests cover what is shown around a record and
 * when it is refused. The later ones cover what an action's form is given, what a new assignment
 * of the trip does to it, and how long its lists of choices may get.
 */
import { expect, test } from "vitest";
import { photo } from "../../../test-support/records/field";
import {
  allocateFuel,
  cashDriver,
  collectionFacts,
  COMPANY,
  driver,
  event,
  inOrder,
  office,
  owner,
  recordDriverCash,
  recordReimbursement,
  reviewCollection,
  reviewExpense,
  setCoverage,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { createMoneyServices } from "../../../test-support/server/money-services";
import { FieldError } from "../../field-protocol/field-error";
import { PILOT_FIELD_LIMITS } from "../../field-protocol/limits";
import type { ActionContext } from "../../money-book/messages/action-context";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { createFieldFinancialReaders } from "./financial-readers";

const byDriver = { actor: driver, trip: trip() };
const paid = { cashDriver: cashDriver() };
/**
 * The fuel split needs a second trip to go to. Its driver is one whom the lookup of drivers
 * doesn't find, which the cases about a driver who has left rely on.
 */
const other = trip({ id: "trip-2", driverId: "driver-2" });
const viewedAttachmentIds = [photo(1).id];

/** One of each thing that the office opens. The ids here are those of `bookIds`. */
const events = inOrder([
  event(submitExpense({ requestId: "fuel", attachments: [photo(1)] }), 1, byDriver),
  event(submitExpense({ requestId: "own", paymentClaim: "personal_funds" }), 1, byDriver),
  event(submitExpense({ requestId: "new", attachments: [photo(2)] }), 1, byDriver),
  event(submitExpense({ requestId: "others", tripId: other.id }), 1, {
    actor: { ...driver, userId: "driver-2" },
    trip: other,
  }),
  event(submitCollection(), 2, { actor: driver, ...collectionFacts() }),
  event(reviewExpense({ requestId: "ok-1", expenseId: "fuel", viewedAttachmentIds }), 3),
  event(reviewExpense({ requestId: "ok-2", expenseId: "own" }), 3),
  event(reviewCollection(), 4, collectionFacts()),
  event(allocateFuel({ expenseId: "fuel" }), 5, { allocationTrips: [other] }),
  event(recordReimbursement({ requestId: "back-1", expenseId: "own" }), 6, paid),
  event(
    recordReimbursement({
      requestId: "back-2",
      expenseId: "own",
      totalReimbursedPesos: "500",
      reference: "RB 2",
    }),
    6,
    paid,
  ),
]);

/** The readers, as a member of the office uses them: by the ids of the events above. */
async function readersDesk(options: Parameters<typeof createMoneyServices>[0] = { events }) {
  const made = await createMoneyServices(options);
  const readers = createFieldFinancialReaders(made.deps);
  // Booked events have ids of their own, so a request id is translated. Ids of trips and drivers,
  // and unknown ones, aren't in the map and pass through as they are.
  const bookId = (id: string) => made.bookIds.get(id) ?? id;
  const request = { protocol: 1, companyId: COMPANY } as const;
  const as = ({ userId, role }: ActorFacts) => [userId, role, userId] as const;
  return {
    ...made,
    readers,
    bookId,
    // Doesn't seat the member: the session stays with whoever was seated last, so a test must call
    // `seat` before it opens something as somebody else.
    open({ view, sourceId }: SourceSelection, member = office) {
      const source = { ...request, sourceId: bookId(sourceId) };
      return view === "expense" || view === "trip"
        ? readers.cost.read({ ...source, view }, ...as(member))
        : readers.money.read({ ...source, view }, ...as(member));
    },
    begin: (view: ActionIntent["view"], sourceId: string, action: ActionIntent["action"], member = office) =>
      readers.context.read({ ...request, view, sourceId: bookId(sourceId), action }, ...as(member)),
  };
}

test("the office opens each record with the people and the trip around it", async () => {
  const { open, bookId, revision } = await readersDesk();
  const head = { companyId: COMPANY, userId: office.userId, revision: await revision() };
  expect(await open({ view: "expense", sourceId: "fuel" })).toMatchObject({
    ...head,
    trip: { id: "trip-1", active: true },
    expense: { id: bookId("fuel"), attachmentCount: 1, fuel: { lines: [{ tripId: "trip-2" }] } },
  });
  const trips = await open({ view: "trip", sourceId: "trip-2" });
  expect(trips).toMatchObject({ ...head, checklist: { id: "trip-2", categories: { length: 7 } } });
  expect(await open({ view: "collection", sourceId: "collection-1" })).toMatchObject({
    driver: { label: "Ramon Cruz" },
    source: { status: "approved", customer: { id: "customer-1", label: "customer-1 label" } },
  });
  expect(await open({ view: "cash", sourceId: "collection-review-1" })).toMatchObject({
    source: { action: "collection", collectionId: bookId("collection-1"), currentBalanceCentavos: 25_000 },
  });
  // The balance comes from the approved collection alone: the approved fuel, though paid with
  // company money, is no cash entry until it is recorded as one.
  expect(await open({ view: "driver-cash", sourceId: driver.userId })).toMatchObject({
    source: { currentBalanceCentavos: 25_000, entryCount: 1 },
  });
  // ₱1,500 less ₱500 leaves 100,000 centavos: the ₱500 of the second payment is the total so far,
  // with the first one included, and isn't added to it.
  expect(await open({ view: "reimbursement", sourceId: "own" })).toMatchObject({
    source: { paymentCount: 2, remainingCentavos: 100_000, lastPayment: { id: "back-2" } },
  });
});

test.each<[string, SourceSelection, reason?: string]>([
  ["an expense that nobody reported", { view: "expense", sourceId: "expense-9" }],
  ["a collection as an expense", { view: "expense", sourceId: "collection-1" }],
  ["a trip that isn't there", { view: "trip", sourceId: "trip-9" }],
  ["cash that never moved", { view: "cash", sourceId: "cash-9" }],
  ["the cash of a driver who has left", { view: "driver-cash", sourceId: "driver-2" }, "conflict"],
  ["what a driver who has left is owed", { view: "reimbursement", sourceId: "others" }, "conflict"],
])("%s is not opened", async (_what, selection, reason = "forbidden") => {
  const { open } = await readersDesk();
  await expect(open(selection)).rejects.toThrow(reason);
});

test("a record is opened only with its photos in place, and only by the office", async () => {
  // Fails for records with photos alone, so that `own`, which has none, shows that the read itself
  // still works.
  const gone = async (_owner: unknown, _sourceId: string, photos: readonly unknown[]) => {
    if (photos.length > 0) throw new FieldError("unavailable");
  };
  const { open, seat } = await readersDesk({ events, changes: { verify: gone } });
  await expect(open({ view: "expense", sourceId: "fuel" })).rejects.toThrow("unavailable");
  expect(await open({ view: "expense", sourceId: "own" })).toMatchObject({ view: "expense" });
  // The office member is still seated, so the owner has no lease here. The driver below is seated,
  // and is refused for the role.
  await expect(open({ view: "expense", sourceId: "own" }, owner)).rejects.toThrow("forbidden");
  seat(driver);
  await expect(open({ view: "expense", sourceId: "own" }, driver)).rejects.toThrow("forbidden");
});

test("each action begins with what its form needs, and with nothing else", async () => {
  const { begin, seat } = await readersDesk();
  const nothing = { trips: [], cashExpenses: [], attachments: [] };
  // Part of `fuel` already went to trip-2, so trip-1 is the one choice left. The lists of
  // `nothing` must be empty wherever a case doesn't name them, since `toMatchObject` compares the
  // length of arrays.
  const contexts: [Promise<ActionContext>, Partial<ActionContext>][] = [
    [begin("expense", "new", "review"), { attachments: [photo(2)] }],
    [begin("expense", "fuel", "allocate-fuel"), { trips: [{ id: "trip-1", label: expect.any(String) }] }],
    [begin("trip", "trip-1", "set-coverage"), {}],
    [begin("reimbursement", "own", "record-reimbursement"), {}],
  ];
  for (const [context, needed] of contexts) expect(await context).toMatchObject({ ...nothing, ...needed });

  // The office may not reverse fuel, which the owner may, and an expense already approved takes no
  // second review. An action that trips don't have is an invalid request, refused by the parser
  // before a transaction begins.
  await expect(begin("expense", "fuel", "reverse-fuel")).rejects.toThrow("forbidden");
  await expect(begin("expense", "fuel", "review")).rejects.toThrow("forbidden");
  await expect(begin("trip", "trip-1", "review")).rejects.toThrow("invalid_request");
  seat(owner);
  expect(await begin("expense", "fuel", "reverse-fuel", owner)).toMatchObject(nothing);
});

test("no action begins on a report whose trip was assigned anew", async () => {
  const { begin, open, reassign } = await readersDesk();
  // The one choice is `fuel`: `own` was paid from the driver's personal funds, `new` isn't
  // reviewed, and `others` is another driver's.
  expect((await begin("driver-cash", driver.userId, "record-driver-cash")).cashExpenses).toHaveLength(1);
  await reassign();
  // A new assignment stops the action but not the reading: beginning passes `mustBeCurrent` as
  // true, and opening passes it as false. The cash form still opens, only without the expense of
  // that trip.
  await expect(begin("expense", "new", "review")).rejects.toThrow("conflict");
  expect((await begin("driver-cash", driver.userId, "record-driver-cash")).cashExpenses).toEqual([]);
  expect(await open({ view: "expense", sourceId: "new" })).toMatchObject({ expense: { status: "pending" } });
});

test("of more unaccounted expenses than a form offers, the oldest come first", async () => {
  // Of these 52 approved expenses, `fuel-0` is accounted for by the cash entry below, which leaves
  // 51. The form takes 50, `fuel-1` to `fuel-50`, and `fuel-51` has to wait.
  const many = Array.from({ length: 52 }, (_, n) => [
    event(submitExpense({ requestId: `fuel-${n}` }), n, byDriver),
    event(reviewExpense({ requestId: `ok-${n}`, expenseId: `fuel-${n}` }), n),
  ]).flat();
  const { begin, post, bookId } = await readersDesk({ events: many });
  await post(
    recordDriverCash({
      action: "expense",
      amountPesos: "1500",
      expenseId: bookId("fuel-0"),
      expectedExpenseVersion: 2,
    }),
  );
  const { cashExpenses } = await begin("cash", "cash-1", "record-driver-cash");
  expect(cashExpenses.map(({ id }) => id)).toEqual(
    Array.from({ length: 50 }, (_, n) => bookId(`fuel-${n + 1}`)),
  );
});

test("fuel is split among all trips that the company's server holds", async () => {
  const trips = Array.from({ length: 60 }, (_, n) => trip({ id: `trip-${n + 1}` }));
  const { begin } = await readersDesk({
    events: inOrder([
      event(submitExpense({ requestId: "fuel" }), 1, byDriver),
      event(reviewExpense({ expenseId: "fuel" }), 2),
      ...trips.map((checked, n) => {
        const command = { requestId: `checked-${n}`, tripId: checked.id, category: "toll" } as const;
        return event(setCoverage({ ...command, state: "not_applicable" }), 3, { trip: checked });
      }),
    ]),
    limits: PILOT_FIELD_LIMITS,
  });
  // Sixty is more than the 50 of the cash list, because trips are bounded by `limits.trips`
  // instead. The fuel isn't split yet, so its own trip is among them.
  expect((await begin("expense", "fuel", "allocate-fuel")).trips).toHaveLength(60);
});
