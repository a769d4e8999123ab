/*
 * Checks the lab's trip store through its public calls, and now and then through the raw rows it
 * wrote. The tests follow a trip from plan to cancellation, make sure that refusals and repeats
 * write nothing, lose a reply on purpose, and fill the store to its limit. The number given to
 * plan tells its requests apart: the same number stands for the same request.
 */
import { expect, test } from "vitest";
import {
  createLab,
  firstDriver,
  plan,
  blocks,
  southSiteId,
} from "../../../test-support/workspaces/lab-trips";
import type { TripRequest } from "../../trips/wire";
import { MOST_SAMPLE_TRIPS } from "./sample-dispatch";

/**
 * An id that none of the samples has. The first test also uses it as an unused request id.
 */
const NOWHERE = "40000000-0000-4000-8000-000000000099";
const requestId = "b0000000-0000-4000-8000-000000000001";

/**
 * All assignments share one request id, so a second one in the same lab counts as a repeat once
 * the first was stored. Version 1 is that of a trip just planned.
 */
const assignment = (
  tripId: string,
  changes: { expectedVersion?: number; driverId?: string | null } = {},
): TripRequest => ({
  action: "assign",
  command: { requestId, tripId, expectedVersion: 1, driverId: firstDriver, ...changes },
});

/** Everything that the store has written. */
async function written({ lab }: ReturnType<typeof createLab>) {
  const { db } = await lab.database();
  return [
    await db.queryAll("SELECT * FROM trip_samples ORDER BY id"),
    await db.queryAll("SELECT * FROM trip_sample_receipts ORDER BY request_id"),
  ];
}

test("a planned trip is listed, assigned and cancelled, each request once", async () => {
  const phone = createLab();
  const { store } = phone;
  const created = await store.save(plan(1));
  expect(created).toMatchObject({ version: 1, state: "draft" });
  const [trip] = await store.list();
  expect(trip).toMatchObject({
    id: created.tripId,
    customer: { label: "Sample North Builder" },
    truck: { label: "Sample Truck 01", ownership: "owned" },
    driverId: null,
    lines: [{ label: "Sample sand", unit: "m3", quantityMilli: 2500 }],
  });

  const assigned = await store.save(assignment(created.tripId));
  const before = await written(phone);
  // Repeated although the trip is at version 2 by now: the receipt answers before the expected
  // version is looked at.
  expect(await store.save(assignment(created.tripId))).toEqual(assigned);
  // The answer is still version 1 and draft, as it was given at first, not the trip's present
  // state.
  expect(await store.save(plan(1))).toEqual(created);
  // Whole rows are compared, so a repeat that rewrote a trip or added a receipt would show.
  expect(await written(phone)).toEqual(before);

  // Planning made version 1 and assigning version 2, so cancelling expects 2 and leaves 3. The
  // spaces around the reason are dropped.
  const command = { requestId: NOWHERE, tripId: created.tripId, expectedVersion: 2, reason: " Rain " };
  await store.save({ action: "cancel", command });
  expect(await store.list()).toMatchObject([
    { version: 3, state: "cancelled", driverId: firstDriver, cancellationReason: "Rain" },
  ]);
});

test("what is refused changes nothing, and doesn't use up the lost reply", async () => {
  const phone = createLab();
  const { store } = phone;
  const { tripId } = await store.save(plan(1));
  const before = await written(phone);
  // Set before the refusals, so that each of them has the chance to use it up.
  store.loseNextResponse();

  const refusals: [TripRequest, string][] = [
    [plan(1, { quantity: "3" }), "invalid_request"],
    [plan(2, { truckId: NOWHERE }), "invalid_request"],
    [plan(2, { material: NOWHERE }), "invalid_request"],
    [plan(2, { siteId: southSiteId }), "Site belongs to another customer"],
    [plan(2, { material: blocks }), "Invalid quantity for unit"],
    [assignment(NOWHERE), "forbidden"],
    [assignment(tripId, { driverId: NOWHERE }), "invalid_request"],
    [assignment(tripId, { expectedVersion: 2 }), "Trip version conflict"],
  ];
  for (const [request, reason] of refusals) {
    // The reason doubles as the message, which tells the failing case of the loop.
    await expect(store.save(request), reason).rejects.toThrow(reason);
  }
  expect(await written(phone)).toEqual(before);
  expect(store.isReplyLossArmed()).toBe(true);
});

test("a reply is lost once, and its save is found by its request", async () => {
  const { store } = createLab();
  expect(await store.receipt(plan(1))).toBeNull();
  store.loseNextResponse();
  await expect(store.save(plan(1))).rejects.toThrow("Simulated lost reply after local commit");
  const [trip] = await store.list();
  expect(await store.receipt(plan(1))).toMatchObject({ result: { tripId: trip?.id, state: "draft" } });
  // A receipt is given only for the very request that was stored, not for another one under its
  // id.
  await expect(store.receipt(plan(1, { quantity: "3" }))).rejects.toThrow("invalid_request");
  // The switch was cleared by the first lost reply, so this save gets its answer.
  expect(await store.save(plan(2))).toMatchObject({ state: "draft" });
});

test("a full list takes no more trips, but still changes those it has", async () => {
  const { store } = createLab();
  for (let number = 1; number <= MOST_SAMPLE_TRIPS; number += 1) await store.save(plan(number));
  // The limit applies to new plans alone; the assignment below is still taken.
  await expect(store.save(plan(99))).rejects.toThrow("invalid_request");
  const trips = await store.list();
  expect(trips).toHaveLength(MOST_SAMPLE_TRIPS);
  // A trip can be assigned without a driver: null is a valid choice, and the state changes all the
  // same.
  await store.save(assignment(trips[0]!.id, { driverId: null }));
  expect((await store.list())[0]).toMatchObject({ state: "assigned", driverId: null });
});
