import { expect, test } from "vitest";
import { assignedTrip } from "../../../../test-support/records/trips";
import type { DispatchKind } from "../../../field-protocol/dispatch/commands";
import type { DispatchPreview } from "../../../field-protocol/dispatch/dispatch-messages";
import { driverLearns, mayBeDriving } from "./driver-learns";

const TODAY = "2027-03-01";

test.each<[DispatchKind, workDate: string | null, driverId: string | null, isTold: boolean]>([
  ["assign-trip", TODAY, "driver-1", true],
  ["assign-trip", TODAY, null, true],
  ["assign-trip", "2027-03-02", "driver-1", false],
  ["cancel-trip", TODAY, "driver-1", true],
  ["cancel-trip", TODAY, null, false],
  ["schedule-trip", "2027-03-02", "driver-1", true],
  ["create-trip", TODAY, null, false],
])(
  "after %s for %s with %s, the office reads when the driver learns of it: %s",
  (kind, workDate, driverId, isTold) => {
    const trip = { ...assignedTrip(), driverId };
    const schedules = [{ tripId: trip.id, workDate, version: 1 }];
    const words = driverLearns({ kind, recordId: trip.id }, { trips: [trip], schedules }, TODAY);
    expect(words !== "").toBe(isTold);
  },
);

test.each<[string, DispatchKind, workDate: string | null, driverId: string | null, named: string]>([
  ["whoever may be on the road with it", "assign-trip", TODAY, "driver-1", "Ben"],
  ["whoever may drive it on any day", "assign-trip", null, "driver-1", "Ben"],
  ["nobody for a trip of tomorrow", "assign-trip", "2027-03-02", "driver-1", ""],
  ["nobody for a trip without a driver", "assign-trip", TODAY, null, ""],
  ["nobody where its driver keeps it", "schedule-trip", TODAY, "driver-2", ""],
  ["whoever may drive a cancelled one", "cancel-trip", TODAY, "driver-2", "Jun"],
])(
  "before a trip is taken from its driver, the office is told to call %s",
  (_, kind, workDate, driverId, named) => {
    const before = { ...assignedTrip(), driverId };
    const trip = { ...before, driverId: "driver-2" };
    const drivers = [driverFacts("driver-1", "Ben"), driverFacts("driver-2", "Jun")];
    const request = { command: { kind } } as DispatchPreview["request"];
    const schedule = { tripId: trip.id, workDate, version: 1 };
    expect(mayBeDriving({ request, trip, schedule }, { trips: [before], drivers }, TODAY)).toBe(named);
  },
);

const driverFacts = (id: string, label: string) =>
  ({ id, companyId: "company", role: "driver", label, active: true }) as const;
