import { useMemo, type ReactNode } from "react";
import { bookIdOf } from "../../../field-protocol/admission";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { knownTrip, KnownRecordsContext } from "../../../ui/kit/known-records";
import { tripNo } from "../../../ui/kit/trip-words";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * Names the trips that drivers have reported about, their customers, and the reports themselves by both: the
 * server's records of money, and a request that was kept, tell no more of them than their ids. The office has
 * all reports, a driver their own.
 */
export function ReportedTrips({ runtime, children }: { runtime: FieldRuntime; children: ReactNode }) {
  const rows = useSnapshotPart(runtime.review, (snapshot) => snapshot.rows);
  const queue = useSnapshotPart(runtime.field, (snapshot) => snapshot.queue);
  const trips = useMemo(
    () =>
      new Map(
        [...rows, ...queue].flatMap(({ wire, download: { tripId, customerId, customerName } }) => [
          knownTrip(tripId, customerName),
          [customerId, { name: customerName }] as const,
          [bookIdOf(wire.sha256), { name: `Trip ${tripNo(tripId)}`, of: customerName }] as const,
        ]),
      ),
    [rows, queue],
  );
  return <KnownRecordsContext value={trips}>{children}</KnownRecordsContext>;
}
