import { expect, test, vi } from "vitest";
import { deferred } from "../../test-support/deferred";
import { driverLease, grant } from "../../test-support/records/field";
import { at } from "../../test-support/records/money";
import { createObservable } from "../basics/observable";
import type { FieldGrant, FieldQueueRecord } from "../field-protocol/queue";
import type { CompanySessionLease } from "../session/company-session";
import type { FieldControllerSnapshot } from "./controller/controller-core";
import type { FieldDraft } from "./draft";
import { createFieldSyncCoordinator } from "./sync-coordinator";

const now = () => Date.parse(at(60));
/** A queue with so many reports in each state. The saved ones come last. */
const queueOf = (saved: number, uploaded = 0, uncertain = 0) =>
  Object.entries({ uploaded, uncertain, saved })
    .flatMap(([transfer, length]) => Array.from({ length }, () => transfer))
    .map((transfer, place) => ({ transfer, wire: { sha256: `report ${place}` } }) as FieldQueueRecord);

function start(
  changes: Partial<FieldControllerSnapshot> = {},
  lease: CompanySessionLease | null = driverLease,
) {
  const state = createObservable<FieldControllerSnapshot>({
    grant,
    downloads: [],
    known: null,
    isBehind: false,
    queue: [],
    draft: null,
    photoRecovery: false,
    checkpointRecovery: false,
    busy: false,
    sending: "",
    photosOnWay: "",
    message: "",
    ...changes,
  });
  const session = createObservable<CompanySessionLease | null>(lease);
  const show = (next: Partial<FieldControllerSnapshot>) => state.set({ ...state.get(), ...next });
  const send = vi.fn(async () => true);
  const refresh = vi.fn(async () => true);
  const coordinator = createFieldSyncCoordinator(
    { getSnapshot: state.get, subscribe: state.subscribe, send },
    { getSnapshot: session.get, subscribe: session.subscribe },
    refresh,
    now,
  );
  return { coordinator, session, show, send, refresh };
}

const settled = () => new Promise<void>((resolve) => setTimeout(resolve));
const nextLease = { ...driverLease, leaseId: "lease-2" };
const nextGrant: FieldGrant = { ...grant, leaseId: "unlock-2" };
const draft = {} as FieldDraft;

test("a driver who comes within reach sends once, and again with each new lease, unlock or download", async () => {
  const { session, show, send, refresh } = start({}, null);
  await settled();
  expect(send).toHaveBeenCalledTimes(0);
  session.set(driverLease);
  expect(send).toHaveBeenCalledTimes(0);
  await settled();
  expect([send, refresh].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);

  session.set(driverLease);
  show({ message: "Nothing of this concerns sending" });
  await settled();
  expect(send).toHaveBeenCalledTimes(1);
  session.set(nextLease);
  await settled();
  show({ grant: nextGrant });
  await settled();
  expect([send, refresh].map(({ mock }) => mock.calls.length)).toEqual([3, 3]);
});

test("a report that is saved while the driver is online is sent by itself, and more than one drain takes too", async () => {
  const { show, send } = start();
  await settled();
  show({ queue: queueOf(12), busy: true });
  show({ busy: false });
  send.mockImplementationOnce(async () => {
    show({ queue: queueOf(2, 10) });
    return true;
  });
  send.mockImplementationOnce(async () => {
    show({ queue: queueOf(0, 12) });
    return true;
  });
  await settled();
  expect(send).toHaveBeenCalledTimes(3);
});

test("a report that is saved just as the one before arrives is sent at once, too", async () => {
  const { show, send } = start({ queue: queueOf(1) });
  send.mockImplementationOnce(async () => {
    show({ queue: queueOf(1, 1) });
    return true;
  });
  await settled();
  expect(send).toHaveBeenCalledTimes(2);
});

test("what became of a report's money is read also when it arrives while that of others is read", async () => {
  const { show, refresh } = start({ queue: queueOf(0, 1, 1) });
  refresh.mockImplementationOnce(async () => {
    show({ queue: queueOf(0, 2) });
    return true;
  });
  await settled();
  expect(refresh).toHaveBeenCalledTimes(2);
});

test("a failed drain is not repeated until the driver asks", async () => {
  const { coordinator, show, send, refresh } = start({ queue: queueOf(3) });
  send.mockImplementation(async () => {
    show({ queue: queueOf(2, 0, 1) });
    throw new Error("No signal");
  });
  await settled();
  expect(send).toHaveBeenCalledTimes(1);
  expect(await coordinator.syncNow()).toBe(false);
  expect(refresh).toHaveBeenCalledTimes(0);
  send.mockResolvedValue(true);
  expect(await coordinator.syncNow()).toBe(true);
  expect(refresh).toHaveBeenCalledTimes(1);
});

test.each<[string, Partial<FieldControllerSnapshot>]>([
  ["a report is entered", { draft }],
  ["a photo is unfinished", { photoRecovery: true }],
  ["a checkpoint is open", { checkpointRecovery: true }],
  ["the controller works", { busy: true }],
])("sending waits while %s", async (_case, changes) => {
  const { coordinator, show, send } = start(changes);
  await settled();
  expect(await coordinator.syncNow()).toBe(false);
  expect(send).toHaveBeenCalledTimes(0);
  show({ draft: null, photoRecovery: false, checkpointRecovery: false, busy: false });
  await settled();
  expect(send).toHaveBeenCalledTimes(1);
});

test.each<[string, Partial<FieldControllerSnapshot>, Partial<CompanySessionLease>]>([
  ["without signal", {}, { online: false }],
  ["for office staff", {}, { role: "office" }],
  ["for another driver", {}, { userId: "driver-2" }],
  ["when the leave to work offline has ended", { grant: { ...grant, expiresAt: now() } }, {}],
  ["while locked", { grant: null }, {}],
])("nothing is sent, and nothing owed, %s", async (_case, changes, leaseChanges) => {
  const { coordinator, show, send } = start(changes, { ...driverLease, ...leaseChanges });
  expect(await coordinator.syncNow()).toBe(false);
  show({ queue: queueOf(1) });
  await settled();
  expect(send).toHaveBeenCalledTimes(0);
});

test("a lease that changes during a drain starts another, and only that one asks for the results", async () => {
  const { session, send, refresh } = start();
  const drain = deferred<boolean>();
  send.mockReturnValueOnce(drain.promise);
  await settled();
  session.set(nextLease);
  drain.resolve(true);
  await settled();
  expect([send, refresh].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);
});

test("after the end, the drain under way asks for no results, and nothing more is sent", async () => {
  const { coordinator, session, send, refresh } = start();
  const drain = deferred<boolean>();
  send.mockReturnValueOnce(drain.promise);
  await settled();
  coordinator.dispose();
  session.set(nextLease);
  drain.resolve(true);
  await settled();
  expect(await coordinator.syncNow()).toBe(false);
  expect([send, refresh].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});
