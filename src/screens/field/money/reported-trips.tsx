import { useMemo, type ReactNode } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { knownTrip, KnownRecordsContext } from "../../../ui/kit/known-records";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * Names the trips that drivers have reported about, as the company's server planned them: its records of money
 * tell no more of a trip than its id.
 */
export function ReportedTrips({ runtime, children }: { runtime: FieldRuntime; children: ReactNode }) {
  const rows = useSnapshotPart(runtime.review, (snapshot) => snapshot.rows);
  const trips = useMemo(
    () => new Map(rows.map(({ download }) => knownTrip(download.tripId, download.customerName))),
    [rows],
  );
  return <KnownRecordsContext value={trips}>{children}</KnownRecordsContext>;
}
