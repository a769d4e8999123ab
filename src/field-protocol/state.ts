import type { Trip } from "../trips/trip";
import type { FieldClaim, FieldWire } from "./claim";
import type { DispatchKind } from "./dispatch/commands";
import { parseSchedules, type ScheduleEntry } from "./dispatch/work-dates";
import type { FieldDownload } from "./download";
import type { FieldReceipt } from "./receipt";
import type { ReviewReceipt } from "./review-messages";

/** All field work of one company, read and written whole: every save raises the revision by one. */
export interface FieldState {
  companyId: string;
  revision: number;
  trips: readonly Trip[];
  assignments: readonly FieldAssignment[];
  downloads: readonly FieldDownload[];
  claims: readonly FieldClaimRow[];
  reviews: readonly FieldReviewRow[];
  audit: readonly FieldAuditEntry[];
  /** Absent until the first work date. */
  schedules?: readonly ScheduleEntry[];
}

/** Raised whenever the trip is assigned, reassigned or taken back: reports answer one of these. */
export interface FieldAssignment {
  tripId: string;
  version: number;
}

export interface FieldClaimRow {
  wire: FieldWire;
  claim: FieldClaim;
  receipt: FieldReceipt;
  authorId: string;
}

export interface FieldReviewRow {
  requestId: string;
  actorId: string;
  /** The canonical text of the review, which a repeat must match. */
  bytes: string;
  receipt: ReviewReceipt;
}

export interface FieldAuditEntry {
  actorId: string;
  kind: "field-intake" | "delivery-approved" | "report-seen-to" | DispatchKind;
  sourceId: string;
  at: string;
}

export function emptyFieldState(companyId: string): FieldState {
  return {
    companyId,
    revision: 0,
    trips: [],
    assignments: [],
    downloads: [],
    claims: [],
    reviews: [],
    audit: [],
  };
}

/** The trips with this one in place of its earlier version. */
export function withTrip({ trips }: Pick<FieldState, "trips">, changed: Trip): readonly Trip[] {
  return trips.map((trip) => (trip.id === changed.id ? changed : trip));
}

export function assignmentVersion(
  { assignments }: Pick<FieldState, "assignments">,
  tripId: string,
): number | undefined {
  return assignments.find((assignment) => assignment.tripId === tripId)?.version;
}

export function schedulesOf({ trips, schedules }: Pick<FieldState, "trips" | "schedules">) {
  return parseSchedules(
    schedules,
    trips.map(({ id }) => id),
  );
}
