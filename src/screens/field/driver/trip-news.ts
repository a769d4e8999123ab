import { counted } from "../../../basics/texts";
import type { TripSince } from "../../../field-protocol/changed-reports";
import { json } from "../../../field-protocol/checks";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import type { KnownTrips } from "../../../field/device-store-port";
import { manilaDay } from "../../../ui/kit/manila-time";
import { tripNo } from "../../../ui/kit/trip-words";

export interface TripChange {
  readonly what: "new" | "moved" | "changed" | "gone";
  /** As it is now, or as it was before it went. */
  readonly download: FieldDownload;
  /** Why it went; undefined where nobody knows. */
  readonly since?: TripSince | undefined;
}

export interface TripNews {
  readonly changes: readonly TripChange[];
  /** The trips that count as seen once the driver has read the changes. */
  readonly trips: readonly FieldDownload[];
}

/** What has become of the driver's trips since they last saw them. What they reported themselves is no news. */
export function tripNews(
  { known, downloads }: Pick<FieldControllerSnapshot, "known" | "downloads">,
  isReported: (download: FieldDownload) => boolean,
): TripNews {
  const trips = downloads.filter(({ receiptId }) => known?.listed.includes(receiptId));
  // A trip that was taken back and given again may be there twice: as it was, and as it is.
  const seenLast = new Map(known?.seen.map((download) => [download.tripId, download]));
  const seen = new Map(Array.from(seenLast).filter(([, download]) => !isReported(download)));
  const changes = trips
    .filter((download) => !isReported(download))
    .flatMap((download) => changesOf(download, seen.get(download.tripId)));
  // What was not taken from the driver, they have reported from another phone.
  const reported = known?.gone.filter(({ since }) => since === null) ?? [];
  for (const { tripId } of [...trips, ...reported]) seen.delete(tripId);
  return {
    trips,
    changes: [...Array.from(seen.values(), (download) => goneFrom(known, download)), ...changes],
  };
}

function goneFrom(known: KnownTrips | null, download: FieldDownload): TripChange {
  const fate = known?.gone.find(({ tripId }) => tripId === download.tripId);
  return { what: "gone", download, since: fate?.since ?? undefined };
}

/** Says that a trip has gone from the driver's list while they report it; empty if it has not. */
export function goneWords(
  { known, downloads }: Pick<FieldControllerSnapshot, "known" | "downloads">,
  download: FieldDownload,
): string {
  const isListed = downloads.some(
    ({ tripId, receiptId }) => tripId === download.tripId && known?.listed.includes(receiptId),
  );
  return known === null || isListed ? "" : changeWords(goneFrom(known, download));
}

function changesOf(download: FieldDownload, before: FieldDownload | undefined): TripChange[] {
  if (!before) return [{ what: "new", download }];
  const changes: TripChange[] = [];
  if ((download.workDate ?? null) !== (before.workDate ?? null)) changes.push({ what: "moved", download });
  // A trip that was taken back, and then given to the same driver again, is no news.
  if (json(workOf(download)) !== json(workOf(before))) changes.push({ what: "changed", download });
  return changes;
}

const workOf = ({ customerName, siteName, truckName, lines }: FieldDownload) => [
  customerName,
  siteName,
  truckName,
  lines,
];

/** New trips are only counted, since each has a mark in the list. The others are named. */
export function newsLines(changes: readonly TripChange[], today: string): string[] {
  const added = changes.filter(({ what }) => what === "new").length;
  const others = changes.filter(({ what }) => what !== "new").map((change) => changeWords(change, today));
  return added > 0 ? [...others, counted(added, "new trip")] : others;
}

function changeWords({ what, download, since }: TripChange, today = ""): string {
  const { tripId, customerName, workDate } = download;
  const trip = `Trip ${tripNo(tripId)} (${customerName})`;
  if (what === "moved" && !workDate) return `${trip} is without a day now`;
  if (what === "moved") return `${trip} is now for ${workDate === today ? "today" : manilaDay(workDate!)}`;
  if (what === "changed") return `${trip} has changed: look at it again`;
  if (since === "cancelled") return `${trip} was cancelled`;
  return since === "given-to-another" ? `${trip} went to another driver` : `${trip} is no longer yours`;
}
