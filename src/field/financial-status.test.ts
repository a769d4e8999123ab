/*
 * Checks that a driver's financial results stay visible only as long as the lease and the grant
 * they were read under. `start` builds the status on two observables, one for the field snapshot
 * and one for the lease, with a replaceable `outcomes` function as the server's answer. The tests
 * swap either value, before or during a request, and compare the whole snapshot. Identity counts,
 * not content: an equal copy of a lease or grant is already a change.
 */
import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import { driverLease, grant } from "../../test-support/records/field";
import { createObservable } from "../basics/observable";
import type { FieldGrant } from "../field-protocol/queue";
import type { CompanySessionLease } from "../session/company-session";
import type { FieldControllerSnapshot } from "./controller/controller-core";
import { createFieldFinancialStatus } from "./financial-status";

const { companyId, userId } = grant;
const totals = { custodyCentavos: 125_000, personalPayableCentavos: 0, reimbursedCentavos: 0 };
const results = { protocol: 1, companyId, userId, rows: [], totals };
const current = { value: results, message: "Current local financial review results." };
const nothing = { value: null, message: "" };
const notChecked = {
  value: null,
  message: "Financial results could not be checked. Keep the original and sync again when connected.",
};

function start(outcomes: () => Promise<unknown> = async () => results) {
  const view = createObservable({ grant } as FieldControllerSnapshot);
  const lease = createObservable<CompanySessionLease | null>(driverLease);
  // Replaces the grant alone; the status compares it by reference, so `{ ...grant }` clears the
  // results and `null` stands for a locked workspace.
  const hold = (next: FieldGrant | null) => view.set({ ...view.get(), grant: next });
  const status = createFieldFinancialStatus(
    { getSnapshot: view.get, subscribe: view.subscribe },
    { getSnapshot: lease.get, subscribe: lease.subscribe },
    outcomes,
  );
  let told = 0;
  status.subscribe(() => (told += 1));
  return { status, lease, hold, told: () => told };
}

test("the driver sees their results until their lease or their unlock changes", async () => {
  const { status, lease, hold, told } = start();
  // Each change gets a fresh refresh first, so that there is something on show for it to remove.
  for (const change of [() => lease.set({ ...driverLease }), () => hold({ ...grant }), status.clear]) {
    expect(await status.refresh()).toBe(true);
    expect(status.getSnapshot()).toEqual(current);
    change();
    expect(status.getSnapshot()).toEqual(nothing);
  }
  status.clear();
  // Three rounds tell twice each, once for the results and once for their removal: 3 × 2 = 6. The
  // extra `clear` finds nothing shown and tells nobody.
  expect(told()).toBe(6);
});

test.each<[string, Partial<CompanySessionLease>]>([
  ["without signal", { online: false }],
  ["for office staff", { role: "office" }],
  ["for another driver", { userId: "driver-2" }],
  ["for another company", { companyId: "south" }],
])("nothing is asked %s, and what was shown goes", async (_case, changes) => {
  let asked = 0;
  const { status, lease } = start(async () => {
    asked += 1;
    return results;
  });
  // This refresh runs under the good lease and accounts for the single call counted below. The
  // second one must return before it reaches `outcomes`.
  await status.refresh();
  lease.set({ ...driverLease, ...changes });
  expect(await status.refresh()).toBe(false);
  expect(status.getSnapshot()).toEqual(nothing);
  expect(asked).toBe(1);
});

test("results that fail, or are another driver's, are not shown", async () => {
  const answers = [
    () => Promise.reject(new Error("No signal")),
    async () => ({ ...results, userId: "driver-2" }),
  ];
  for (const answer of answers) {
    const { status } = start(answer);
    expect(await status.refresh()).toBe(false);
    expect(status.getSnapshot()).toEqual(notChecked);
  }
});

test("a driver who looks again on a bad line keeps what they saw, and is told so", async () => {
  let hasSignal = false;
  const { status, lease } = start(async () => {
    if (!hasSignal) throw new Error("No signal");
    return results;
  });
  // With nothing read before, a failed look has nothing to keep and ends like a failed refresh.
  expect(await status.look()).toBe(false);
  expect(status.getSnapshot()).toEqual(notChecked);
  hasSignal = true;
  expect(await status.look()).toBe(true);
  expect(status.getSnapshot()).toEqual(current);
  hasSignal = false;
  expect(await status.look()).toBe(false);
  expect(status.getSnapshot()).toEqual({
    value: results,
    message: "No answer this time. This is how it stood when it was last read.",
  });
  // Results kept after a failed look are still bound to the lease, so a new one removes them too.
  lease.set({ ...driverLease });
  expect(status.getSnapshot()).toEqual(nothing);
});

type Started = ReturnType<typeof start>;
test.each<[string, (started: Started) => void]>([
  ["the workspace was locked", ({ hold }) => hold(null)],
  ["the lease changed", ({ lease }) => lease.set({ ...driverLease })],
  ["the end", ({ status }) => status.dispose()],
])("an answer that comes after %s is nobody's, good or bad", async (_case, change) => {
  for (const isGood of [true, false]) {
    const answer = deferred<unknown>();
    const started = start(() => answer.promise);
    const refreshed = started.status.refresh();
    // The request is already waiting here. After `dispose` the lease and grant are still the same
    // objects, so only the newer generation made by `clear` turns the answer away.
    change(started);
    if (isGood) answer.resolve(results);
    else answer.reject(new Error("No signal"));
    // The bad answer must not leave the "could not be checked" message either: staleness is tested
    // before the failure snapshot is chosen.
    expect(await refreshed).toBe(false);
    expect(started.status.getSnapshot()).toEqual(nothing);
  }
});
