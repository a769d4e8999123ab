/*
 * Moves a trip from draft to assigned, reported and then confirmed or failed, or to cancelled
 * while it is still open. Nothing is stored here: a change throws at the first broken rule or
 * returns a new trip and leaves the old one as it was. Changes to an existing trip start with
 * `current`, so access and version are settled before the state is looked at, and they end in
 * `next`, which raises the version. The caller has to pass on the newest trip and its version.
 */
import { frozenCopy } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import type { ActorFacts } from "../money-book/model/snapshots";
import { authorize, ensure, id, quantity, text } from "./checks";
import type { LinkedMaterial, LinkedRecord, LinkedSite, Trip, TripLine, TripReport } from "./trip";

export interface DraftInput {
  id: string;
  customer: LinkedRecord;
  site: LinkedSite;
  truck: LinkedRecord;
  lines: readonly { id: string; material: LinkedMaterial; quantity: string }[];
}

export interface DriverInput {
  userId: string;
  companyId: string;
  active: boolean;
  role: string;
}

export interface ReportInput {
  id: string;
  outcome: string;
  receiver: string;
  actual: readonly { lineId: string; quantity: string }[];
  photos: readonly { id: string; companyId: string; tripId: string; reportId: string; verified: boolean }[];
  assistanceReason?: string;
  /** Why the delivery failed. */
  reason?: string;
}

export const LONGEST_REASON = 500;
export const MOST_LINES = 50;
export const MOST_PHOTOS = 8;

/** Checks that the member may act on this trip, and has seen its newest version. */
export function current(
  trip: Trip,
  actor: ActorFacts,
  expectedVersion: number,
  officeRequired = false,
): void {
  // Access comes first, so an actor from elsewhere gets the access error whatever version is
  // passed.
  authorize(actor, trip.companyId, officeRequired);
  ensure(trip.version === expectedVersion, "Trip version conflict");
}

/**
 * Returns a fresh record of four fields with the label trimmed. Whatever else the input carries is
 * dropped, so callers take a site's customer or a material's unit from the input themselves.
 */
export function entity(record: LinkedRecord, companyId: string): LinkedRecord {
  id(record.id);
  ensure(record.companyId === companyId && record.active === true, "Linked record unavailable");
  return { id: record.id, companyId, active: true, label: text(record.label) };
}

export function next(trip: Trip, changes: Partial<Trip>): Trip {
  // The version stands last, so `changes` cannot set it.
  return frozenCopy({ ...trip, ...changes, version: trip.version + 1 });
}

export function draft(actor: ActorFacts, input: DraftInput): Trip {
  // The company is the actor's own, and each linked record must belong to it.
  const { companyId } = actor;
  authorize(actor, companyId, true);
  id(input.id);
  const customer = entity(input.customer, companyId);
  const truck = entity(input.truck, companyId);
  const site = { ...entity(input.site, companyId), customerId: input.site.customerId };
  // Compares with the customer of this same draft, so two records that are each available can
  // still be refused together.
  ensure(site.customerId === customer.id, "Site belongs to another customer");
  ensure(input.lines.length >= 1 && input.lines.length <= MOST_LINES, "Use one to fifty material lines");

  const seen = new Set<string>();
  const lines = input.lines.map((line): TripLine => {
    id(line.id);
    ensure(!seen.has(line.id), "Duplicate material line");
    seen.add(line.id);
    const material = entity(line.material, companyId);
    const { unit } = line.material;
    return {
      id: line.id,
      materialId: material.id,
      label: material.label,
      unit,
      quantity: quantity(line.quantity, unit),
    };
  });
  // The label and unit of a material are copied into its line, so the trip keeps them as they were
  // at planning. `UNTOUCHED` is declared further down, which works because it is read only when
  // `draft` is called.
  return frozenCopy({
    id: input.id,
    companyId,
    version: 1,
    state: "draft",
    customer,
    site,
    truck,
    lines,
    ...UNTOUCHED,
  });
}

/** Until the trip is reported, it can be assigned again, also to nobody. */
export function assign(
  trip: Trip,
  actor: ActorFacts,
  expectedVersion: number,
  driver: DriverInput | null,
): Trip {
  current(trip, actor, expectedVersion, true);
  ensure(isOpenTrip(trip), "Cannot assign after report");
  if (driver) {
    id(driver.userId);
    ensure(
      driver.companyId === trip.companyId && driver.active === true && driver.role === "driver",
      "Driver unavailable",
    );
  }
  // No driver still gives the state `assigned`, with a null `driverId`. A driver named earlier is
  // replaced.
  return next(trip, { state: "assigned", driverId: driver?.userId ?? null });
}

export function reportDelivery(
  trip: Trip,
  actor: ActorFacts,
  expectedVersion: number,
  input: ReportInput,
): Trip {
  current(trip, actor, expectedVersion);
  // A draft cannot be reported: it has to be assigned first, if only to nobody.
  ensure(trip.state === "assigned" && !trip.report, "Trip already reported or unavailable");
  id(input.id);
  const byDriver = actor.role === "driver";
  // Applies to drivers only. Others may report for whoever is assigned, but must give a reason for
  // it, which a driver's report does not keep even if one is sent.
  ensure(!byDriver || trip.driverId === actor.userId, "Only assigned driver may report");
  const assistanceReason = byDriver ? null : text(input.assistanceReason, LONGEST_REASON);
  const { outcome, receiver } = input;
  ensure(outcome === "delivered" || outcome === "failed", "Invalid report outcome");
  const actual = actualQuantities(trip, input.actual);
  // Only the length and type matter here. An empty receiver may be reported, and `confirm` later
  // treats it as missing proof.
  ensure(isTextUpTo(receiver, 160), "Invalid receiver");
  const photoIds = reportPhotos(trip, input);
  const report: TripReport = {
    id: input.id,
    authorId: actor.userId,
    source: byDriver ? "driver" : "office_assisted",
    assistanceReason,
    outcome,
    receiver: receiver.trim(),
    failureReason: outcome === "failed" ? text(input.reason, LONGEST_REASON) : null,
    actual,
    photoIds,
  };
  return next(trip, { state: "reported", report });
}

export function approveMissingProof(
  trip: Trip,
  actor: ActorFacts,
  expectedVersion: number,
  reportId: string,
  reason: string,
): Trip {
  current(trip, actor, expectedVersion, true);
  // The report must be named by its id, so the approval counts for that report only. `confirm`
  // compares the same id again.
  ensure(
    actor.role === "owner" && trip.state === "reported" && trip.report?.id === reportId,
    "Owner approval for this report required",
  );
  ensure(!trip.exception, "Exception already recorded");
  return next(trip, {
    exception: { reportId, ownerId: actor.userId, reason: text(reason, LONGEST_REASON) },
  });
}

export function confirm(trip: Trip, actor: ActorFacts, expectedVersion: number): Trip {
  current(trip, actor, expectedVersion, true);
  const { report, exception } = trip;
  ensure(trip.state === "reported" && report, "No report to confirm");
  // Proof takes both a receiver and at least one photo. With one of them missing, the owner's
  // exception is needed, for a failed delivery too.
  const hasProof = report.receiver !== "" && report.photoIds.length > 0;
  ensure(hasProof || exception?.reportId === report.id, "Missing proof requires owner exception");
  return next(trip, { state: report.outcome === "failed" ? "failed" : "confirmed" });
}

export function cancel(trip: Trip, actor: ActorFacts, expectedVersion: number, reason: string): Trip {
  current(trip, actor, expectedVersion, true);
  ensure(isOpenTrip(trip), "Cannot cancel reported history");
  // The trip keeps its `driverId`, so a cancelled trip still shows who was to drive it.
  return next(trip, { state: "cancelled", cancellationReason: text(reason, LONGEST_REASON) });
}

/** How much of each line was not delivered, and how much was delivered beyond the plan. */
export function remaining(trip: Trip): { lineId: string; quantity: number; overDelivered: number }[] {
  const { report } = trip;
  ensure(trip.state === "confirmed" && report, "Only confirmed delivery has a remainder");
  const delivered = new Map(report.actual.map((line) => [line.lineId, line.quantity]));
  return trip.lines.map((line) => {
    // Planned 10 000 and delivered 12 000 gives -2000: nothing is missing and 2000 is over. With
    // 5000 and 3000 it is 2000 missing and nothing over. A line that the report lacks counts as
    // not delivered.
    const missing = line.quantity - (delivered.get(line.id) ?? 0);
    return { lineId: line.id, quantity: Math.max(0, missing), overDelivered: Math.max(0, -missing) };
  });
}

/** Splits what was not delivered into a draft trip of its own. */
export function createRemainder(
  trip: Trip,
  actor: ActorFacts,
  expectedVersion: number,
  childId: string,
): { parent: Trip; child: Trip } {
  current(trip, actor, expectedVersion, true);
  id(childId);
  // A trip gets at most one remainder, because the link is set once and never cleared here. The
  // new id may not be that of the trip or of its parent, which would make the links run in a
  // circle.
  ensure(
    childId !== trip.id && childId !== trip.parentId && !trip.remainderId,
    "Remainder already linked or invalid ID",
  );
  // `remaining` also refuses a trip that is not confirmed, so there is no separate check for it
  // here.
  const missing = new Map(remaining(trip).map((line) => [line.lineId, line.quantity]));
  const lines = trip.lines
    .map((line) => ({ ...line, quantity: missing.get(line.id) ?? 0 }))
    .filter((line) => line.quantity > 0);
  ensure(lines.length > 0, "No undelivered remainder");
  // The parent goes up one version and the child starts at 1. In the child, `UNTOUCHED` has to
  // follow the copied trip to clear its driver and report, and `parentId` has to follow
  // `UNTOUCHED`, which would set it back to null.
  return {
    parent: next(trip, { remainderId: childId }),
    child: frozenCopy({
      ...trip,
      id: childId,
      version: 1,
      state: "draft",
      lines,
      ...UNTOUCHED,
      parentId: trip.id,
    }),
  };
}

/** The values of a trip on which nothing has happened yet. */
const UNTOUCHED = {
  driverId: null,
  report: null,
  exception: null,
  parentId: null,
  remainderId: null,
  cancellationReason: null,
};

/** Whether nothing was reported for the trip yet, so that its plan can still change. */
export function isOpenTrip({ state }: Pick<Trip, "state">): boolean {
  return state === "draft" || state === "assigned";
}

function actualQuantities(trip: Trip, actual: ReportInput["actual"]): TripReport["actual"] {
  ensure(actual.length === trip.lines.length, "Report every material line");
  // Each reported line is taken out of this map. With equal counts checked before, a repeated or
  // unknown id finds nothing and throws, so a report that passes has each planned line exactly
  // once.
  const open = new Map(trip.lines.map((line) => [line.id, line]));
  return actual.map(({ lineId, quantity: delivered }) => {
    const line = open.get(lineId);
    ensure(line, "Unknown or duplicate actual line");
    open.delete(lineId);
    // The last argument lets zero through, for a line of which nothing was delivered. In a plan
    // zero is refused.
    return { lineId, quantity: quantity(delivered, line.unit, true) };
  });
}

function reportPhotos(trip: Trip, { id: reportId, photos }: ReportInput): string[] {
  ensure(photos.length <= MOST_PHOTOS, "Too many proof photos");
  const seen = new Set<string>();
  return photos.map((photo) => {
    id(photo.id);
    // The photo must name this company, trip and report and be verified. A photo listed twice is
    // refused, so it cannot count twice.
    ensure(
      photo.companyId === trip.companyId &&
        photo.tripId === trip.id &&
        photo.reportId === reportId &&
        photo.verified === true &&
        !seen.has(photo.id),
      "Invalid report photo",
    );
    seen.add(photo.id);
    return photo.id;
  });
}
