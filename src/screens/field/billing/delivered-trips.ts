import { useEffect, useEffectEvent, useMemo } from "react";
import type { DeliveryPayload } from "../../../field-protocol/claim";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { knownTrip, type KnownRecords } from "../../../ui/kit/known-records";
import { manilaDay } from "../../../ui/kit/manila-time";
import { useSnapshotPart } from "../../../ui/use-snapshot";

/**
 * Trips by their day, place and load, as "Mon, Jan 4 · Bridge site · 10 m3 Gravel": a customer who calls to ask
 * what they owe for knows no trip by its number. A colleague may have approved the delivery of a `shown` trip since
 * the reports were last read: they are then read again.
 */
export function useDeliveredTrips(
  { review }: Pick<FieldRuntime, "review">,
  shown: readonly string[] = [],
): KnownRecords {
  const rows = useSnapshotPart(review, (snapshot) => snapshot.rows);
  const trips = useMemo(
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
  const readMissing = useEffectEvent((ids: string) => {
    if (ids !== "" && ids.split(",").some((id) => !trips.has(id))) void review.refresh();
  });
  // Once for each list: the oldest deliveries are in no reading.
  const list = shown.join();
  useEffect(() => readMissing(list), [list]);
  return trips;
}

function loadOf({ lineId, quantity }: DeliveryPayload["actual"][number], { lines }: FieldDownload): string {
  const line = lines.find(({ id }) => id === lineId);
  return line ? `${quantity} ${line.unit} ${line.label}` : quantity;
}
