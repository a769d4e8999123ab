import { expect, test } from "vitest";
import { assignedTrip } from "../../../../test-support/records/trips";
import type { DispatchKind } from "../../../field-protocol/dispatch/commands";
import { driverLearns } from "./driver-learns";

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
