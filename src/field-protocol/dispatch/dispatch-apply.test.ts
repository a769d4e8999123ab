/*
 * Runs dispatch commands against a company's state and setup list and checks what comes back. The
 * first two tests lead a trip through several commands, later steps starting from what earlier
 * ones returned. The table tries single rules, often right at a limit, and the last test sends
 * random commands and compares each receipt with the records. All of them go through `apply`,
 * whose result can serve as the company of the next call.
 */
import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../../test-support/random";
import { createTrip, definition, dispatch, record, SETUP } from "../../../test-support/records/dispatch";
import { fieldState, uuid } from "../../../test-support/records/field";
import { actor, at, COMPANY, driver, office, owner } from "../../../test-support/records/money";
import { assignedTrip, linked, reportedTrip } from "../../../test-support/records/trips";
import { deepFreeze } from "../../basics/records";
import type { ActorFacts } from "../../money-book/model/snapshots";
import { confirm } from "../../trips/rules";
import { PILOT_FIELD_LIMITS, type FieldLimits } from "../limits";
import { emptyFieldState, type FieldState } from "../state";
import type { DispatchCommand } from "./commands";
import { applyFieldDispatch } from "./dispatch-apply";
import { parseDispatchRequest, parseDispatchResult, type DispatchRequest } from "./dispatch-messages";
import type { SetupRecord } from "./setup-records";
import { scheduleOf } from "./work-dates";

/**
 * A directory with a single driver. Any other id gives null, which is how the table gets its
 * unknown driver.
 */
const driverOf = (id: string) =>
  id === driver.userId ? { userId: id, companyId: COMPANY, active: true, role: "driver" } : null;

/** A company with its setup list, as dispatch finds and leaves it. */
function company(overrides: Partial<FieldState> = {}, records: readonly SetupRecord[] = SETUP) {
  // The overrides go in last, so a case states just the lists it is about and the others stay
  // empty.
  return { state: { ...emptyFieldState(COMPANY), ...overrides }, records };
}

function apply(
  { state, records }: ReturnType<typeof company>,
  command: DispatchCommand,
  context: { actor?: ActorFacts; at?: string; limits?: FieldLimits } = {},
  request: Partial<DispatchRequest> = {},
) {
  // A case names what differs from an office user at a fixed time. Without `limits` the usual ones
  // hold, which the table takes to be 50 trips and 4000 audit entries.
  const { actor: by = office, at: time = at(5), limits } = context;
  return applyFieldDispatch(state, records, by, dispatch(command, request), driverOf, time, limits);
}

/**
 * Version 1 is that of a trip just created, so the default fits the first assignment.
 */
const assign = (driverId: string | null, expectedVersion = 1, tripId = uuid(1)): DispatchCommand => ({
  kind: "assign-trip",
  tripId,
  expectedVersion,
  driverId,
});
/**
 * The schedule's version counts apart from the trip's, and starts from 0 while the trip has never
 * had a day.
 */
const schedule = (
  workDate: string | null,
  expectedScheduleVersion: number,
  tripId = uuid(1),
): DispatchCommand => ({ kind: "schedule-trip", tripId, expectedScheduleVersion, workDate });
/**
 * Also serves to create a record, by a new id and version 0.
 */
const rename = (id: string, changes: object = {}, expectedVersion = 1): DispatchCommand => ({
  kind: "save-setup",
  recordId: id,
  expectedVersion,
  definition: definition(changes),
});

test("the office plans, schedules, assigns and cancels a trip, one revision at a time", () => {
  const planned = apply(company(), createTrip(1));
  expect(planned).toMatchObject({ recordId: uuid(1), version: 1, childId: null, records: SETUP });
  expect(planned.state).toMatchObject({
    revision: 1,
    trips: [
      {
        id: uuid(1),
        state: "draft",
        site: { customerId: "customer-1" },
        lines: [{ materialId: "sand", unit: "m3", quantity: 10_000 }],
      },
    ],
    assignments: [{ tripId: uuid(1), version: 1 }],
    audit: [{ actorId: office.userId, kind: "create-trip", sourceId: uuid(1), at: at(5) }],
  });
  // A trip without a day leaves the member out altogether; no empty list is stored.
  expect(planned.state).not.toHaveProperty("schedules");

  const dated = apply(planned, schedule("2027-03-02", 0));
  expect(dated.state.schedules).toEqual([{ tripId: uuid(1), version: 1, workDate: "2027-03-02" }]);
  // The very same array: scheduling doesn't touch the trips, so the trip is still at version 1
  // when it is assigned below.
  expect(dated.state.trips).toBe(planned.state.trips);
  // The first has the right version but the day that the trip already has; the second has a new
  // day but an outdated version.
  expect(() => apply(dated, schedule("2027-03-02", 1))).toThrow("conflict");
  expect(() => apply(dated, schedule("2027-03-03", 0))).toThrow("conflict");

  const given = apply(dated, assign(driver.userId));
  // Trip and assignment both go from 1 to 2 to 3 here. Taking the trip back clears the driver, yet
  // its state stays "assigned".
  const takenBack = apply(given, assign(null, 2));
  expect(takenBack.state).toMatchObject({
    trips: [{ state: "assigned", driverId: null, version: 3 }],
    assignments: [{ version: 3 }],
    schedules: dated.state.schedules,
  });
  const cancel = { kind: "cancel-trip", tripId: uuid(1), expectedVersion: 3, reason: "Rain" } as const;
  // Five commands were accepted by now: create, schedule, assign, take back and cancel. The two
  // refused ones didn't count, hence revision 5.
  const cancelled = apply(takenBack, cancel);
  expect(cancelled.state).toMatchObject({
    revision: 5,
    trips: [{ state: "cancelled", cancellationReason: "Rain" }],
    assignments: [{ version: 3 }],
  });
  // The version is right and the day would change, which leaves the cancelled trip as the reason
  // to refuse.
  expect(() => apply(cancelled, schedule(null, 1))).toThrow("conflict");
});

test("what a delivery left over is planned again, once, while its setup is in use", () => {
  const actual = [
    { lineId: "line-1", quantity: "4" },
    { lineId: "line-2", quantity: "5" },
  ];
  const done = confirm(reportedTrip({ actual }), office, 3);
  // Confirming at version 3 made the trip version 4, which the first split expects; that split
  // makes it 5.
  const split = (n: number, expectedVersion = 4): DispatchCommand => ({
    kind: "create-remainder",
    tripId: done.id,
    expectedVersion,
    childId: uuid(n),
  });
  const before = company(fieldState([done]));
  const after = apply(before, split(2));
  expect(after).toMatchObject({ recordId: done.id, version: 5, childId: uuid(2) });
  expect(after.state.trips).toMatchObject([
    { id: done.id, remainderId: uuid(2) },
    { id: uuid(2), parentId: done.id, state: "draft", lines: [{ quantity: 6000 }] },
  ]);
  expect(after.state.assignments).toHaveLength(2);
  // The version is current and the child's id is new, so it is the earlier remainder that stands
  // in the way.
  expect(() => apply(after, split(3, 5))).toThrow("conflict");
  // Here the id meant for the child already belongs to another trip.
  const taken = { ...assignedTrip(), id: uuid(2) };
  expect(() => apply(company(fieldState([done, taken])), split(2))).toThrow("conflict");
  // With 49 others and the delivered one the company has 50 trips, and the remainder would be the
  // 51st.
  expect(() => apply(company({ trips: [...trips(49), done] }), split(2))).toThrow("conflict");

  const changed = (id: string, changes: Partial<SetupRecord>) =>
    company(
      before.state,
      SETUP.map((other) => (other.id === id ? { ...other, ...changes } : other)),
    );
  // A legacy truck will do for a remainder, though `createTrip` would refuse it.
  expect(apply(changed("truck-1", { legacy: true, ownership: null }), split(2)).childId).toBe(uuid(2));
  // The first two records are archived. The other two are still active but no longer fit: the site
  // has another customer, and the material another unit.
  for (const gone of [
    changed("customer-1", { status: "archived" }),
    changed("truck-1", { status: "archived" }),
    changed("site-1", { parentId: "customer-2" }),
    changed("sand", { unit: "load" }),
  ]) {
    expect(() => apply(gone, split(2))).toThrow("conflict");
  }
});

/**
 * Trips that the driver already has, at version 2, with ids from `trip-0` on. They come without
 * assignments, which `carrying` adds where a case needs them.
 */
const trips = (count: number) => {
  const trip = assignedTrip({ customer: linked("customer-1") });
  return Array.from({ length: count }, (_, n) => ({ ...trip, id: `trip-${n}` }));
};
const audit = (count: number) =>
  Array.from({ length: count }, () => ({
    actorId: office.userId,
    kind: "cancel-trip" as const,
    sourceId: "trip-1",
    at: at(0),
  }));
/**
 * Allows a company more than 50 trips. Cases where the driver has 50 and one more is waiting need
 * that, or the company's own limit would refuse them first.
 */
const hosted = { limits: PILOT_FIELD_LIMITS };
const atLevel1 = { actor: { ...office, aal: "aal1" } } as const;
const planned = () => apply(company(), createTrip(1));
/** A company with a new trip, beside `count` trips that the driver already has. */
const carrying = (count: number) => {
  const { state, records } = apply(company(), createTrip(1));
  // Without these, taking a trip back from the driver would fail for want of an assignment,
  // whatever the driver's load.
  const assignments = trips(count).map(({ id }) => ({ tripId: id, version: 1 }));
  const all = {
    trips: [...trips(count), ...state.trips],
    assignments: [...assignments, ...state.assignments],
  };
  return company({ ...state, ...all }, records);
};
/**
 * The day is null, so the day that a case asks for is a change and the version alone decides: 19
 * may still become 20, but 20 goes no further.
 */
const scheduledTo = (version: number) =>
  company({ ...planned().state, schedules: [{ tripId: uuid(1), version, workDate: null }] });
/**
 * The trip itself stays at version 1, so just the assignment is near its end: 2,147,483,645 can
 * rise once more, and the number after it is the highest.
 */
const assignedAt = (version: number) =>
  company({ ...planned().state, assignments: [{ tripId: uuid(1), version }] });

// Null means that the command must go through; a text must occur in the error's message. Limits
// are tried from both sides: 3999 audit entries leave room for one more and 4000 don't, 49 trips
// leave room for a 50th and 50 don't. A company that is already above the limit, with 51 trips,
// can't even rename a customer.
test.each<[string, () => unknown, string | null]>([
  ["an office user without authenticator", () => apply(company(), createTrip(1), atLevel1), null],
  [
    "an owner without it",
    () => apply(company(), createTrip(1), { actor: actor("owner", { aal: "aal1" }) }),
    "forbidden",
  ],
  ["a driver", () => apply(company(), createTrip(1), { actor: driver }), "forbidden"],
  [
    "a member of another company",
    () => apply(company(), createTrip(1), {}, { companyId: "south" }),
    "forbidden",
  ],
  ["a time in another form", () => apply(company(), createTrip(1), { at: "2027-03-01" }), "invalid"],
  ["a renamed customer", () => apply(company(), rename("customer-1")), null],
  ["one without authenticator", () => apply(company(), rename("customer-1"), atLevel1), "mfa_required"],
  ["a new customer without it", () => apply(company(), rename(uuid(3), {}, 0), atLevel1), null],
  [
    "a truck without it",
    () => apply(company(), rename("truck-1", { kind: "truck", ownership: "hired" }), atLevel1),
    null,
  ],
  [
    "the state of another company",
    () => apply(company({ companyId: "south" }), createTrip(1)),
    "unavailable",
  ],
  ["the last audit entry", () => apply(company({ audit: audit(3999) }), createTrip(1)), null],
  ["a full audit", () => apply(company({ audit: audit(4000) }), createTrip(1)), "unavailable"],
  ["the 50th trip", () => apply(company({ trips: trips(49) }), createTrip(1)), null],
  ["a 51st", () => apply(company({ trips: trips(50) }), createTrip(1)), "conflict"],
  ["a 51st on the hosted server", () => apply(company({ trips: trips(50) }), createTrip(1), hosted), null],
  [
    "anything above the limit",
    () => apply(company({ trips: trips(51) }), rename("customer-1")),
    "unavailable",
  ],
  ["a trip that exists", () => apply(planned(), createTrip(1)), "conflict"],
  [
    "a customer renamed since",
    () => apply(company({}, [record("customer-1", { version: 2 }), ...SETUP.slice(1)]), createTrip(1)),
    "conflict",
  ],
  [
    "a legacy customer",
    () => apply(company({}, [record("customer-1", { legacy: true }), ...SETUP.slice(1)]), createTrip(1)),
    "conflict",
  ],
  [
    "a truck that is not there",
    () => apply(company(), createTrip(1, { truck: { id: "truck-9", version: 1 } })),
    "conflict",
  ],
  [
    "a truck given up",
    () =>
      apply(
        company(
          {},
          SETUP.map((other) => (other.kind === "truck" ? { ...other, status: "archived" } : other)),
        ),
        createTrip(1),
      ),
    "conflict",
  ],
  [
    "a truck that is a customer",
    () => apply(company(), createTrip(1, { truck: { id: "customer-1", version: 1 } })),
    "conflict",
  ],
  [
    "nothing to carry",
    () => apply(company(), createTrip(1, { lines: [{ ...createTrip(1).lines[0]!, quantity: "0" }] })),
    "Invalid quantity for unit",
  ],
  ["the 20th day", () => apply(scheduledTo(19), schedule("2027-03-02", 19)), null],
  ["a 21st", () => apply(scheduledTo(20), schedule("2027-03-02", 20)), "unavailable"],
  ["no day in place of none", () => apply(planned(), schedule(null, 0)), "conflict"],
  ["a trip that is not there", () => apply(company(), assign(null)), "conflict"],
  ["an unknown driver", () => apply(planned(), assign("driver-2")), "forbidden"],
  ["an old version of the trip", () => apply(planned(), assign(null, 2)), "Trip version conflict"],
  ["a driver's 50th trip", () => apply(carrying(49), assign(driver.userId)), null],
  [
    "a 51st, which no phone would take along",
    () => apply(carrying(50), assign(driver.userId), hosted),
    "conflict",
  ],
  ["a 51st that is taken from them", () => apply(carrying(50), assign(null, 2, "trip-0"), hosted), null],
  ["a last assignment", () => apply(assignedAt(2_147_483_645), assign(null)), null],
  ["one after it", () => apply(assignedAt(2_147_483_646), assign(null)), "unavailable"],
  [
    "a trip without its assignment",
    () => apply(company({ trips: trips(1) }), assign(null, 2, "trip-0")),
    "unavailable",
  ],
])("dispatch and %s", (_name, run, refusal) => {
  if (refusal === null) expect(run).not.toThrow();
  else expect(run).toThrow(refusal);
});

/** Any command about what the company has by now, often one that must be refused. */
function anyCommand(
  random: Random,
  { state, records }: ReturnType<typeof company>,
  n: number,
): DispatchCommand {
  const trip = state.trips.length > 0 ? random.pick(state.trips) : { id: uuid(n), version: 1 };
  // About one in ten is a version behind. For a trip at version 1 that would be 0, which is no
  // valid version, so `|| 1` turns it back into the current one.
  const expectedVersion = trip.version - (random.chance(0.1) ? 1 : 0) || 1;
  const { id, version, ...setup } = random.pick(records);
  // Without id, version, company and legacy mark, what remains is the record's definition, so a
  // rename sends it back with just another label.
  const { companyId: _companyId, legacy: _legacy, ...wanted } = setup;
  // The choice is among functions, and the chosen one alone is run, so the others draw nothing
  // from `random`.
  return random.pick<() => DispatchCommand>([
    () => createTrip(n, { workDate: random.pick([null, "2027-03-02"]) }),
    () => assign(random.pick([driver.userId, null]), expectedVersion, trip.id),
    () => schedule(random.pick(["2027-03-02", "2027-03-03", null]), random.below(4), trip.id),
    () => ({ kind: "cancel-trip", tripId: trip.id, expectedVersion, reason: "Rain" }),
    () => ({ kind: "create-remainder", tripId: trip.id, expectedVersion, childId: uuid(n) }),
    () => rename(id, { ...wanted, label: `Name ${n}` }, version),
    () => rename(uuid(n), { kind: "truck", ownership: "hired" }, 0),
  ])();
}

test("whatever the office asks for, the receipt says what the company's records then hold", async () => {
  const actual = [
    { lineId: "line-1", quantity: "4" },
    { lineId: "line-2", quantity: "5" },
  ];
  // A delivered trip with something left over gives `create-remainder` a chance from the first
  // round on.
  const delivered = fieldState([confirm(reportedTrip({ actual }), office, 3)]);
  await forSeeds(100, (random) => {
    let current = deepFreeze(company(delivered));
    // The rounds build on one another. `n` also numbers the new ids, so what a round creates can't
    // clash with what an earlier round did.
    for (let n = 1; n <= 30; n += 1) {
      // Parsed outside the `try`: a command in the wrong form must fail the test and not pass for
      // a refusal.
      const request = parseDispatchRequest(dispatch(anyCommand(random, current, n)));
      const { kind } = request.command;
      let next;
      try {
        next = apply(current, request.command, { actor: owner });
      } catch (error) {
        // Nothing may fail but by a refusal: what dispatch was given is frozen.
        expect(error).not.toBeInstanceOf(TypeError);
        // A refused command leaves `current` as it was, and the next round goes on from there.
        continue;
      }
      const { state, records, ...outcome } = next;
      const { requestId } = request;
      const receipt = { protocol: 2, companyId: COMPANY, userId: owner.userId, requestId, kind, ...outcome };
      // Nothing is done with the return value, since a receipt that doesn't fit the request makes
      // this throw.
      parseDispatchResult(
        { status: "committed", receipt: { ...receipt, committedAt: at(n) } },
        request,
        owner.userId,
      );

      // A trip has its own version and that of its schedule. For `schedule-trip` the schedule has
      // to be tried before the trips, or the receipt would be held against the wrong one of the
      // two.
      const subject =
        records.find(({ id }) => id === outcome.recordId) ??
        (kind === "schedule-trip" ? scheduleOf(state.schedules!, outcome.recordId) : undefined) ??
        state.trips.find(({ id }) => id === outcome.recordId);
      expect(subject?.version).toBe(outcome.version);
      expect(state.revision).toBe(current.state.revision + 1);
      // Each trip has exactly one assignment, in the same order. `assignTrip` depends on there
      // being one and refuses a trip without it.
      expect(state.assignments.map(({ tripId }) => tripId)).toEqual(state.trips.map(({ id }) => id));
      current = deepFreeze({ state, records });
    }
  });
});
