import { deepFreeze, isRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { canonicalCopy } from "../money-book/canonical-json";
import { type MaterialUnit, isMaterialUnit, isQuantityMilli } from "../money-book/model/materials";
import type { ActorFacts } from "../money-book/model/snapshots";
import { id } from "../trips/checks";
import { MOST_LINES } from "../trips/rules";
import type { Trip } from "../trips/trip";
import { authorize, exact, iso, nameText, protocolIn } from "./checks";
import { workDate } from "./dispatch/work-dates";
import { ensure } from "./field-error";

/** Whose field work a message belongs to: the driver, as a member, a lease, a grant or a queue record. */
export interface FieldOwner {
  companyId: string;
  userId: string;
}

export interface FieldDownloadLine {
  id: string;
  label: string;
  unit: MaterialUnit;
  /** Thousandths of the unit. */
  quantityMilli: number;
}

/** One assigned trip as its driver takes it along. */
export interface FieldDownload extends FieldOwner {
  protocol: 1 | 2;
  receiptId: string;
  tripId: string;
  /** Says whether a report still answers the current assignment. */
  assignmentVersion: number;
  customerId: string;
  customerName: string;
  siteName: string;
  truckName: string;
  downloadedAt: string;
  lines: readonly FieldDownloadLine[];
  /** Protocol 2: the trip's business day, or null. */
  workDate?: string | null;
}

/** Whether another trip takes the same truck to the same site on the same day, as one does that was planned again. */
export const isLikeTrip = (one: FieldDownload, other: FieldDownload): boolean =>
  one.tripId !== other.tripId &&
  one.workDate != null &&
  one.workDate === other.workDate &&
  one.customerId === other.customerId &&
  one.siteName === other.siteName &&
  one.truckName === other.truckName;

/** How long a driver may work without signal after each download. */
export const GRANT_LIFETIME_MS = 8 * 60 * 60 * 1000;

/** The latest time that the phone knows of. When its own clock is behind, that is the server's time in a download. */
export function knownTime(downloads: readonly Pick<FieldDownload, "downloadedAt">[], now: number): number {
  return downloads.reduce((latest, { downloadedAt }) => Math.max(latest, Date.parse(downloadedAt)), now);
}

const MEMBERS =
  "protocol companyId userId receiptId tripId assignmentVersion customerId customerName siteName truckName downloadedAt lines";

export function parseDownload(download: unknown, owner: FieldOwner): FieldDownload {
  protocolIn(download, [1, 2]);
  const isSecond = isRecord(download) && download["protocol"] === 2;
  exact(download, isSecond ? (`${MEMBERS} workDate` as const) : MEMBERS);
  const { workDate: day, lines } = download as Record<string, unknown>;
  if (isSecond && day !== null) workDate(day);
  ensure(download.companyId === owner.companyId && download.userId === owner.userId);
  for (const name of ["companyId", "userId", "receiptId", "tripId", "customerId"] as const)
    id(download[name]);
  for (const name of ["customerName", "siteName", "truckName"] as const) nameText(download[name]);
  iso(download.downloadedAt);
  ensure(isWhole(download.assignmentVersion, 1));
  ensure(Array.isArray(lines) && lines.length >= 1 && lines.length <= MOST_LINES);

  const seen = new Set<string>();
  for (const line of lines as unknown[]) {
    exact(line, "id label unit quantityMilli");
    id(line.id);
    nameText(line.label);
    ensure(!seen.has(line.id));
    seen.add(line.id);
    const { unit, quantityMilli } = line;
    ensure(isMaterialUnit(unit) && isQuantityMilli(quantityMilli, unit));
  }
  return deepFreeze(canonicalCopy(download)) as unknown as FieldDownload;
}

/** Hands a trip to the driver it is assigned to, and to nobody else. */
export function downloadFromTrip(
  trip: Trip,
  actor: ActorFacts,
  receiptId: string,
  downloadedAt: string,
  assignmentVersion: number,
  day: string | null,
): FieldDownload {
  authorize(actor, trip.companyId);
  ensure(trip.state === "assigned" && trip.driverId === actor.userId, "forbidden");
  const download: FieldDownload = {
    protocol: 2,
    workDate: day,
    companyId: trip.companyId,
    userId: actor.userId,
    receiptId,
    tripId: trip.id,
    assignmentVersion,
    customerId: trip.customer.id,
    customerName: trip.customer.label,
    siteName: trip.site.label,
    truckName: trip.truck.label,
    downloadedAt,
    lines: trip.lines.map((line) => ({
      id: line.id,
      label: line.label,
      unit: line.unit,
      quantityMilli: line.quantity,
    })),
  };
  return parseDownload(download, actor);
}
