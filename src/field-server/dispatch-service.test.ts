import { expect, test } from "vitest";
import { createTrip, definition, dispatch, SETUP } from "../../test-support/records/dispatch";
import { fieldState, uuid } from "../../test-support/records/field";
import {
  actor,
  cashDriver,
  COMPANY,
  customer,
  driver,
  event,
  office,
  owner,
  recordReceipt,
} from "../../test-support/records/money";
import { createFieldStore, createServiceDeps, leaseOf } from "../../test-support/server/field-server";
import type { DispatchCommand } from "../field-protocol/dispatch/commands";
import type { DispatchRequest } from "../field-protocol/dispatch/dispatch-messages";
import type { FieldReviewRow } from "../field-protocol/state";
import { createFieldDispatchService } from "./dispatch-service";

/** An office user at work in a company with its setup list and no trip yet. */
async function officeDesk() {
  const company = await createFieldStore({ state: fieldState([]) });
  const { deps, desk } = createServiceDeps(company);
  await company.store.setup.transaction(
    COMPANY,
    (_tx, state) => ({ result: null, next: { records: SETUP, state: { ...state, revision: 1 } } }),
    () => {},
  );
  return { ...company, deps, desk, service: createFieldDispatchService(deps) };
}

const plan = dispatch(createTrip(1, { workDate: "2027-03-02" }));
const assign = (driverId: string | null, expectedVersion = 1): DispatchRequest =>
  dispatch(
    { kind: "assign-trip", tripId: uuid(1), expectedVersion, driverId },
    { requestId: uuid(900 + expectedVersion) },
  );

test("a trip is planned as it was shown, once, and assigned to a driver of the company", async () => {
  const { service, database } = await officeDesk();
  expect(await service.directory()).toEqual({
    records: expect.arrayContaining([...SETUP]),
    trips: [],
    schedules: [],
    drivers: [cashDriver()],
  });

  const before = await database.rows();
  const shown = await service.preview(plan);
  expect(shown).toMatchObject({
    request: plan,
    record: null,
    trip: { id: uuid(1), state: "draft" },
    child: null,
    schedule: { workDate: "2027-03-02", version: 1 },
    driver: null,
    fingerprint: expect.stringMatching(/^[0-9a-f]{64}$/),
  });
  expect(await service.preview(plan)).toEqual(shown);
  await service.validate(plan);
  expect(await service.send(plan, "result")).toEqual({ status: "not_found" });
  expect(await database.rows()).toEqual(before);

  const [committed, repeated] = await Promise.all([service.send(plan, "post"), service.send(plan, "post")]);
  expect(repeated).toEqual(committed);
  expect(committed).toMatchObject({ status: "committed", receipt: { recordId: uuid(1), version: 1 } });
  const after = await database.rows();
  for (const mode of ["post", "result"] as const) expect(await service.send(plan, mode)).toEqual(committed);
  await expect(service.validate(plan)).rejects.toThrow("conflict");
  expect(await database.rows()).toEqual(after);

  expect(await service.preview(assign(driver.userId))).toMatchObject({
    driver: cashDriver(),
    trip: { driverId: driver.userId },
  });
  await service.send(assign(driver.userId), "post");
  await service.send(assign(null, 2), "post");
  expect(await service.directory()).toMatchObject({
    trips: [{ version: 3, driverId: null }],
    schedules: [{ tripId: uuid(1) }],
  });
});

test("a setup record is shown as it would be saved", async () => {
  const { service } = await officeDesk();
  const rename: DispatchCommand = {
    kind: "save-setup",
    recordId: "customer-1",
    expectedVersion: 1,
    definition: definition({ label: "Santos & Sons" }),
  };
  const shown = await service.preview(dispatch(rename));
  expect(shown).toMatchObject({ record: { label: "Santos & Sons", version: 2 }, trip: null, schedule: null });
  expect((await service.preview(dispatch({ ...rename, definition: definition() }))).fingerprint).not.toBe(
    shown.fingerprint,
  );
});

test("the same load on another truck is told only to phones that can name the truck", async () => {
  const { service } = await officeDesk();
  await service.send(plan, "post");
  const truck = { kind: "truck", label: "Truck 9", ownership: "owned" } as const;
  await service.send(
    dispatch(
      { kind: "save-setup", recordId: uuid(9), expectedVersion: 0, definition: definition(truck) },
      { requestId: uuid(901) },
    ),
    "post",
  );
  const other = { truck: { id: uuid(9), version: 1 }, workDate: "2027-03-02" };
  const again = dispatch(createTrip(2, other), { requestId: uuid(902) });
  expect(await service.preview(again, ["alike"])).toMatchObject({ alike: [] });
  expect(await service.preview(again, ["alike", "alikeTruck"])).toMatchObject({
    alike: [uuid(1)],
    alikeTruck: "Truck 7",
  });
});

test("faults that were armed meet the next post alone", async () => {
  const { service, database } = await officeDesk();
  const rows = await database.rows();
  service.arm("before-post");
  expect(await service.send(plan, "result")).toEqual({ status: "not_found" });
  await expect(service.send(dispatch(createTrip(1), { companyId: "south" }), "post")).rejects.toThrow(
    "forbidden",
  );
  await expect(service.send(plan, "post")).rejects.toThrow("Synthetic dispatch interruption before posting");
  expect(await database.rows()).toEqual(rows);

  service.arm("lost-reply");
  await expect(service.send(assign(null), "post")).rejects.toThrow("conflict");
  expect(await database.rows()).toEqual(rows);
  service.arm("lost-reply");
  await expect(service.send(plan, "post")).rejects.toThrow("Synthetic reply loss after dispatch commit");
  const committed = await service.send(plan, "result");
  expect(committed.status).toBe("committed");
  expect(await service.send(plan, "post")).toEqual(committed);
});

test("an id that a review or a money event carries plans nothing", async () => {
  const { service, store, server } = await officeDesk();
  const { requestId } = plan;
  await store.financial.transaction(
    COMPANY,
    () => ({ result: null, event: event(recordReceipt({ requestId }), 0, { receiptCustomer: customer() }) }),
    () => {},
  );
  await server.transaction(COMPANY, office.userId, ({ state, save }) => {
    const review = { requestId: uuid(901), actorId: office.userId } as FieldReviewRow;
    return save({ ...state, revision: state.revision + 1, reviews: [review] });
  });
  for (const taken of [plan, { ...plan, requestId: uuid(901) }]) {
    await expect(service.validate(taken)).rejects.toThrow("conflict");
    await expect(service.send(taken, "post")).rejects.toThrow("conflict");
    expect(await service.send(taken, "result")).toEqual({ status: "not_found" });
  }
});

test.each([
  ["an owner", "may", leaseOf(owner)],
  ["office staff without authenticator", "may", leaseOf(actor("office", { aal: "aal1" }))],
  ["an owner without it", "may not", leaseOf(actor("owner", { aal: "aal1" }))],
  ["a driver", "may not", leaseOf(actor("driver"))],
  ["another company's owner", "may not", leaseOf(actor("owner", { companyId: "south" }))],
  ["nobody", "may not", null],
])("%s %s dispatch", async (_who, allowed, lease) => {
  const { service, desk } = await officeDesk();
  desk.lease = lease;
  for (const ask of [service.preview, service.validate, (wanted: unknown) => service.send(wanted, "post")]) {
    await (allowed === "may" ? ask(plan) : expect(ask(plan)).rejects.toThrow("forbidden"));
  }
});

test("a sign-in that ends at any moment stops the change, or leaves it to be asked for", async () => {
  const { service, deps, desk } = await officeDesk();
  let moment = 0;
  for (let wasStored = false; !wasStored && moment < 100; moment += 1) {
    let checks = 0;
    const guard = {
      ...deps.guard,
      check(lease: Parameters<typeof deps.guard.check>[0]) {
        if ((checks += 1) > moment) desk.lease = null;
        return deps.guard.check(lease);
      },
    };
    await expect(createFieldDispatchService({ ...deps, guard }).send(plan, "post")).rejects.toThrow(
      "forbidden",
    );
    desk.lease = leaseOf(office);
    wasStored = (await service.send(plan, "result")).status === "committed";
  }
  expect(moment).toBe(6);
});

test("a trip is given to nobody who stops being a driver meanwhile, and what was done is told even so", async () => {
  const { service, database, desk, deps } = await officeDesk();
  await service.send(plan, "post");
  const request = assign(driver.userId);
  const rows = await database.rows();
  // A service whose driver leaves after it has looked them up so many times.
  const leavingAfter = (looks: number) =>
    createFieldDispatchService({
      ...deps,
      driver: (...wanted) => ((looks -= 1) < 0 ? null : deps.driver(...wanted)),
    });
  for (let looks = 0; looks < 4; looks += 1) {
    await expect(leavingAfter(looks).preview(request)).rejects.toThrow("conflict");
    await expect(leavingAfter(looks).validate(request)).rejects.toThrow("conflict");
    await expect(leavingAfter(looks).send(request, "post")).rejects.toThrow("conflict");
  }
  expect(await database.rows()).toEqual(rows);

  const listing = createFieldDispatchService({
    ...deps,
    drivers(companyId) {
      const listed = deps.drivers(companyId);
      desk.drivers = [cashDriver({ label: "R. Cruz" })];
      return listed;
    },
  });
  await expect(listing.directory()).rejects.toThrow("forbidden");

  desk.drivers = [cashDriver()];
  const committed = await service.send(request, "post");
  desk.drivers = [];
  expect(await service.send(request, "post")).toEqual(committed);
});

test.each([
  ["more than 50 drivers", Array.from({ length: 51 }, (_, n) => cashDriver({ id: `driver-${n}` }))],
  ["a driver twice", [cashDriver(), cashDriver()]],
  ["a driver with too long a name", [cashDriver({ label: "R".repeat(161) })]],
  ["a driver without a name", [cashDriver({ label: " " })]],
  ["a driver who has left", [cashDriver({ active: false })]],
])("a directory with %s is not shown", async (_fault, drivers) => {
  const { service, desk } = await officeDesk();
  desk.drivers = drivers;
  await expect(service.directory()).rejects.toThrow("unavailable");
});

test("a day too far away is refused before anything is kept, but not once it is sent", async () => {
  const { service } = await officeDesk();
  const late = dispatch(createTrip(1, { workDate: "2028-06-01" }));
  await expect(service.preview(late)).rejects.toThrow("invalid");
  await expect(service.validate(late)).rejects.toThrow("invalid");
  expect((await service.send(late, "post")).status).toBe("committed");
  await expect(service.send(late, "again" as "post")).rejects.toThrow("invalid");
});
