import { useMemo, type ReactNode } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { knownTrip, KnownRecordsContext } from "../../../ui/kit/known-records";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * Names the trips that drivers have reported about, and their customers, as the company's server planned them:
 * its records of money, and a request that was kept, tell no more of them than their ids. The office has all
 * reports, a driver their own.
 */
export function ReportedTrips({ runtime, children }: { runtime: FieldRuntime; children: ReactNode }) {
  const rows = useSnapshotPart(runtime.review, (snapshot) => snapshot.rows);
  const queue = useSnapshotPart(runtime.field, (snapshot) => snapshot.queue);
  const trips = useMemo(
    () =>
      new Map(
        [...rows, ...queue].flatMap(({ download: { tripId, customerId, customerName } }) => [
          knownTrip(tripId, customerName),
          [customerId, { name: customerName }] as const,
        ]),
      ),
    [rows, queue],
  );
  return <KnownRecordsContext value={trips}>{children}</KnownRecordsContext>;
}
