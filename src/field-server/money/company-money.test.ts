/*
 * Tests the company-wide money overview and the directory of drivers and trips, as the office
 * reads them. A test fills a desk with events, changes its trips, customers, drivers or lease
 * where needed, and then reads through the history service. The cases cover drivers who have left,
 * unpriced deliveries, driver lists that cannot be right and sessions that may not read.
 */
import { expect, test } from "vitest";
import {
  cashDriver,
  chargeSource,
  COMPANY,
  customer,
  driver,
  event,
  inOrder,
  office,
  recordCharges,
  recordDriverCash,
  reviewExpense,
  submitCollection,
  submitExpense,
  trip,
} from "../../../test-support/records/money";
import { leaseOf } from "../../../test-support/server/field-server";
import { createMoneyServices } from "../../../test-support/server/money-services";
import type { TripReport, TripState } from "../../trips/trip";
import { createFieldFinancialHistory } from "./financial-history";

/**
 * The history service is made from the same `deps` as the desk, so a test can alter `desk.drivers`
 * or `desk.lease` afterwards and see the next read follow it.
 */
async function companyDesk(...options: Parameters<typeof createMoneyServices>) {
  const made = await createMoneyServices(...options);
  return { ...made, history: createFieldFinancialHistory(made.deps) };
}

/** What a driver of another trip bought and collected. */
function workOf(driverId: string, customerId = "customer-1") {
  // Ids are built from the driver's, so the work of several drivers fits in one book: "driver-2"
  // gets trip-driver-2, own-driver-2 and cash-driver-2. Other tests refer to these ids by their
  // text.
  const jobTrip = trip({ id: `trip-${driverId}`, driverId });
  const by = { ...driver, userId: driverId };
  // Paid from the driver's own pocket, so once it is reviewed the company owes it to the driver.
  const own = submitExpense({
    requestId: `own-${driverId}`,
    tripId: jobTrip.id,
    paymentClaim: "personal_funds",
  });
  const collection = { tripId: jobTrip.id, customerId, requestId: `cash-${driverId}`, reference: driverId };
  return [
    event(own, 1, { actor: by, trip: jobTrip }),
    event(submitCollection(collection), 2, {
      actor: by,
      collectionTrip: { ...jobTrip, customerId },
      receiptCustomer: customer({ id: customerId }),
      cashDriver: cashDriver({ id: driverId }),
    }),
  ];
}

test("drivers who left with open money are listed by the name that the book last knew, or by their id", async () => {
  const ben = cashDriver({ id: "driver-2", label: "Ben Santos" });
  // Ben gets two advances, the first under an older spelling of his name. Driver-3 gets none, but
  // has the expense reviewed, which Ben's is not.
  const { history, revision } = await companyDesk({
    events: inOrder([
      event(recordDriverCash({ driverId: ben.id }), 0, { cashDriver: { ...ben, label: "B. Santos" } }),
      event(recordDriverCash({ requestId: "cash-2", reference: "CA 2" }), 0, { cashDriver: cashDriver() }),
      event(recordDriverCash({ requestId: "cash-3", driverId: ben.id, reference: "CA 3" }), 0, {
        cashDriver: ben,
      }),
      ...workOf(ben.id),
      ...workOf("driver-3"),
      event(reviewExpense({ expenseId: "own-driver-3" }), 3),
    ]),
  });
  const before = await revision();
  const money = await history.companyMoney();
  // The two pending collections are the ones from the two `workOf` calls, since neither was
  // reviewed.
  expect(money).toMatchObject({ pending: false, companyId: COMPANY, followUp: { pendingCollections: 2 } });
  // Ben's 200,000 is twice the 100,000 that Ramon has from a single advance, so the collection
  // still under review adds nothing to it. His label is the later "Ben Santos", not "B. Santos".
  // For driver-3 the book has no name to give, so the id stands in.
  expect(money.followUp.rows).toMatchObject([
    { id: ben.id, label: "Ben Santos · Removed driver", active: false, cash: 200_000 },
    { id: "driver-3", label: "driver-3 · Removed driver", active: false, personalPayable: 150_000 },
    { id: driver.userId, label: "Ramon Cruz", active: true, cash: 100_000 },
  ]);
  // Reading the overview must leave the book's revision as it was.
  expect(await revision()).toBe(before);
});

test("drivers who have left are no limit to the company's money", async () => {
  // These 50 and the one current driver make 51, a number that the last test sees refused when all
  // of them are current. The current driver has no open money here and gets no row, which leaves
  // 50.
  const gone = Array.from({ length: 50 }, (_, n) => cashDriver({ id: `gone-${n}`, label: `Driver ${n}` }));
  const advances = gone.map((left, n) =>
    event(recordDriverCash({ requestId: `cash-${n}`, driverId: left.id, reference: `CA ${n}` }), 0, {
      cashDriver: left,
    }),
  );
  const { history } = await companyDesk({ events: inOrder(advances) });
  expect((await history.companyMoney()).followUp.rows).toHaveLength(50);
});

test("deliveries that nobody has priced are counted, those of archived customers too", async () => {
  const { history, server, store } = await companyDesk({
    events: inOrder([
      ...workOf("driver-1"),
      ...workOf("driver-2", "customer-2"),
      ...workOf("driver-3"),
      ...workOf("driver-4"),
      event(recordCharges({ tripId: "trip-driver-4" }), 3, {
        chargeTrip: chargeSource({ id: "trip-driver-4" }),
      }),
    ]),
  });
  // Matched to the trips by position, so there must be one entry for each of the four. The third
  // trip is only reported, so it does not count as delivered yet; the fourth is confirmed but has
  // a charge.
  const ends: [TripState, TripReport["outcome"]][] = [
    ["confirmed", "delivered"],
    ["confirmed", "delivered"],
    ["reported", "delivered"],
    ["confirmed", "delivered"],
  ];
  await server.transaction(COMPANY, office.userId, ({ state, save }) => {
    const trips = state.trips.map((planned, n) => {
      const [tripState, outcome] = ends[n]!;
      // The cast lets a report carry its outcome alone, the one part of it that decides whether a
      // trip counts as delivered.
      return { ...planned, state: tripState, report: { outcome } as TripReport };
    });
    return save({ ...state, revision: state.revision + 1, trips });
  });
  // Customer-2 is archived after the deliveries were made, so the trip of driver-2 stays in the
  // count.
  await store.setup.transaction(
    COMPANY,
    (_tx, state, records) => ({
      result: null,
      next: {
        state: { ...state, revision: state.revision + 1 },
        records: records.map((record) =>
          record.id === "customer-2" ? { ...record, status: "archived", version: 2 } : record,
        ),
      },
    }),
    () => {},
  );
  // Trips 1 and 2 are left as unpriced, and of these trip 2 belongs to the archived customer.
  expect((await history.companyMoney()).unpriced).toEqual({ total: 2, archived: 1 });
});

test("the directory names the company's drivers, and trips in every state", async () => {
  const { history, server, desk } = await companyDesk({
    events: [...workOf("driver-1"), ...workOf("driver-2")],
  });
  await server.transaction(COMPANY, office.userId, ({ state, save }) => {
    const [first, ...others] = state.trips;
    // A cancelled trip must still be listed, because money may be tied to it.
    const trips = [{ ...first!, state: "cancelled" as const }, ...others];
    return save({ ...state, revision: state.revision + 1, trips });
  });
  expect(await history.directory()).toEqual({
    drivers: [{ id: driver.userId, label: "Ramon Cruz" }],
    trips: [
      { id: "trip-driver-1", label: "trip-driver-1 · customer-1 label" },
      { id: "trip-driver-2", label: "trip-driver-2 · customer-1 label" },
    ],
  });

  desk.drivers = [cashDriver(), cashDriver({ id: "driver-2", label: "Abe" })];
  // Names keep the order of the driver list: sorting them would put Abe before Ramon.
  expect((await history.directory()).drivers.map(({ label }) => label)).toEqual(["Ramon Cruz", "Abe"]);
  // In turn: the same driver twice, one driver more than the 50 above, and a driver on the list
  // who is not active. The first two make the list itself unusable, while the third is refused
  // when that driver is looked up.
  for (const [drivers, refusal] of [
    [[cashDriver(), cashDriver()], "unavailable"],
    [Array.from({ length: 51 }, (_, n) => cashDriver({ id: `driver-${n}` })), "unavailable"],
    [[cashDriver({ active: false })], "conflict"],
  ] as const) {
    desk.drivers = [...drivers];
    await expect(history.directory()).rejects.toThrow(refusal);
    await expect(history.companyMoney()).rejects.toThrow(refusal);
  }
  // The inactive driver from the loop above is still on the list and would give "conflict".
  // Getting "forbidden" shows that the lease is judged before the drivers.
  for (const lease of [leaseOf(driver), null]) {
    desk.lease = lease;
    await expect(history.directory()).rejects.toThrow("forbidden");
    await expect(history.companyMoney()).rejects.toThrow("forbidden");
  }
});
