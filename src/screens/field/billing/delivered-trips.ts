import { useMemo } from "react";
import type { DeliveryPayload } from "../../../field-protocol/claim";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { knownTrip, type KnownRecords } from "../../../ui/kit/known-records";
import { manilaDay } from "../../../ui/kit/manila-time";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * Trips by their day, place and load, as "Mon, Jan 4 · Bridge site · 10 m3 Gravel": a customer who calls to ask
 * what they owe for knows no trip by its number.
 */
export function useDeliveredTrips(runtime: FieldRuntime): KnownRecords {
  const rows = useSnapshotPart(runtime.review, (snapshot) => snapshot.rows);
  return useMemo(
    () =>
      new Map(
        rows.flatMap(({ claim, receipt, download, currentWorkDate }) => {
          if (claim.kind !== "delivery" || receipt.review !== "approved") return [];
          const day = manilaDay(currentWorkDate ?? claim.capturedAt);
          const loads = claim.payload.actual.map((line) => loadOf(line, download));
          return [knownTrip(download.tripId, [day, download.siteName, ...loads].join(" · "))];
        }),
      ),
    [rows],
  );
}

function loadOf({ lineId, quantity }: DeliveryPayload["actual"][number], { lines }: FieldDownload): string {
  const line = lines.find(({ id }) => id === lineId);
  return line ? `${quantity} ${line.unit} ${line.label}` : quantity;
}
