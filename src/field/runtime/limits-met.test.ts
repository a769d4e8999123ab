import { expect, onTestFinished, test, vi } from "vitest";
import { createTrip, definition, record } from "../../../test-support/records/dispatch";
import { uuid } from "../../../test-support/records/field";
import { actor, recordReceipt, setCoverage } from "../../../test-support/records/money";
import { USER } from "../../../test-support/sign-in/tokens";
import { createConnectedWorkspace, USER_2 } from "../../../test-support/workspaces/connected-workspace";
import type { DispatchCommand } from "../../field-protocol/dispatch/commands";
import { PILOT_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import { emptyFieldState, type FieldState } from "../../field-protocol/state";
import { MemoryBookState } from "../../money-book/book/memory-book";
import { stepBook } from "../../money-book/book/money-step";
import type { MoneyCommand } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { Trip } from "../../trips/trip";

test("whoever meets a limit of the company's records reads which one", async () => {
  const workspace = await createConnectedWorkspace();
  const { runtime, lease } = await workspace.enter("office", USER_2);
  const { dispatch } = runtime;
  await dispatch.refresh(lease);
  const { trips, records } = dispatch.getSnapshot().directory!;
  const [trip] = trips;
  const fill = (state: Partial<FieldState>) => workspace.company.remember(lease.companyId, state);
  const many = (count: number, changes: Partial<Trip>) => {
    const added = Array.from({ length: count }, (_, n) => ({ ...trip!, id: `trip-${n}`, ...changes }));
    const all = [...trips, ...added];
    return { trips: all, assignments: all.map(({ id, version }) => ({ tripId: id, version })) };
  };
  async function refusalOf(command: DispatchCommand) {
    expect(await dispatch.preview(command, lease)).toBe(false);
    return dispatch.getSnapshot().message;
  }

  const truck = definition({ kind: "truck", label: "Truck 8", ownership: "owned" });
  const addTruck = (n: number): DispatchCommand => ({
    kind: "save-setup",
    recordId: uuid(n),
    expectedVersion: 0,
    definition: truck,
  });
  for (let n = records.length; n < 50; n += 1) {
    expect(await dispatch.preview(addTruck(n), lease)).toBe(true);
    expect(await dispatch.confirm(dispatch.getSnapshot().preview!)).toBe(true);
  }
  expect(await refusalOf(addTruck(50))).toBe(
    "Not saved. Your company has 50 customers, sites, trucks and materials together, archived ones included, and can’t have more.",
  );

  const { id: tripId, version: expectedVersion } = trips.find(({ driverId }) => driverId === USER_2)!;
  await fill(many(limits.downloadsPerDriver, { driverId: USER }));
  expect(await refusalOf({ kind: "assign-trip", tripId, expectedVersion, driverId: USER })).toBe(
    "Not saved. This driver has 50 trips to deliver, as many as a phone takes along. Assign this one later, or to another driver.",
  );
  await fill(many(limits.trips - trips.length, { state: "cancelled", cancellationReason: "Rain" }));
  expect(await refusalOf(createTrip(1))).toBe(
    "Not saved. Your company’s records hold 500 trips, cancelled ones included, and take no more.",
  );
});

test("whoever enters more money than the book holds reads what it is full of, and is free again", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const workspace = await createConnectedWorkspace();
  const { runtime, lease } = await workspace.enter("owner", USER_2);
  const { companyId } = lease;
  const { trips } = await runtime.dispatchService.directory();
  const [{ id: tripId, customer }] = trips as [Trip];
  const trip = { id: tripId, companyId, active: true, driverId: USER };
  const date = "2026-03-01";
  const book = MemoryBookState.empty(companyId);
  const post = (command: MoneyCommand, facts: Partial<MoneyEvent>) => {
    const { size } = book.head();
    const at = new Date(workspace.phone.clock.now() - 10_000 + size).toISOString();
    const event = { actor: actor("owner", { companyId }), command, at, ...facts };
    book.commit(stepBook(book, event, limits.book)!);
  };
  for (let n = 0; n < limits.book.coverage; n += 1) {
    const state = n % 2 ? "unknown" : "not_applicable";
    post(setCoverage({ requestId: `check-${n}`, tripId, state, expectedRevision: 2 * n }), { trip });
    const payment = {
      requestId: `payment-${n}`,
      customerId: customer.id,
      reference: `OR ${n}`,
      receivedDate: date,
    };
    post(recordReceipt({ ...payment, expectedRevision: 2 * n + 1 }), { receiptCustomer: customer });
  }
  const assignments = trips.map(({ id, version }) => ({ tripId: id, version }));
  const state = { ...emptyFieldState(companyId), trips, assignments };
  await workspace.company.takeOver({
    records: [record(customer.id, { companyId })],
    state,
    book: book.book(),
    links: [],
  });

  const billing = runtime.billingAction(lease, { kind: "record-customer-receipt", sourceId: customer.id });
  await billing.open();
  billing.change({ date, note: "Counted", amount: "900", method: "cash", reference: "OR one more" });
  billing.change({ verified: true });
  await billing.review();
  expect(billing.getSnapshot()).toMatchObject({
    phase: "editing",
    message: "Your company’s records hold 1000 customer payments, and take no more.",
  });

  const checklist = runtime.financialAction(lease, {
    view: "trip",
    sourceId: tripId,
    action: "set-coverage",
  });
  await checklist.open();
  checklist.change({ category: "fuel", state: "not_applicable", reason: "Walked" });
  checklist.change({ verified: true });
  await checklist.review();
  await checklist.confirm(checklist.getSnapshot().confirmation!);
  expect(checklist.openRefused()).toBe(true);
  await checklist.recovery.look();
  expect(checklist.recovery.getSnapshot().journal!.pending).toMatchObject({
    status: "refused_not_found",
    refusal: "Your company’s records hold 1000 checklist entries, and take no more.",
  });
  expect(await checklist.recovery.discard()).toBe(true);
});
