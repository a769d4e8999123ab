import { expect, test } from "vitest";
import { createTrip, definition } from "../../../test-support/records/dispatch";
import { uuid } from "../../../test-support/records/field";
import { USER } from "../../../test-support/sign-in/tokens";
import { createConnectedWorkspace, USER_2 } from "../../../test-support/workspaces/connected-workspace";
import type { DispatchCommand } from "../../field-protocol/dispatch/commands";
import { PILOT_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import type { FieldState } from "../../field-protocol/state";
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

  const { id: tripId, version: expectedVersion } = trips.find(({ driverId }) => driverId === USER_2)!;
  await fill(many(limits.downloadsPerDriver, { driverId: USER }));
  expect(await refusalOf({ kind: "assign-trip", tripId, expectedVersion, driverId: USER })).toBe(
    "Not saved. This driver has 50 trips to deliver, as many as a phone takes along. Assign this one later, or to another driver.",
  );
  await fill(many(limits.trips - trips.length, { state: "cancelled", cancellationReason: "Rain" }));
  expect(await refusalOf(createTrip(1))).toBe(
    "Not saved. Your company’s records hold 500 trips, cancelled ones included, and take no more.",
  );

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
});
