/*
 * Turns a confirmed trip into the source of a charge, after proving that the stored records still
 * agree about it. The trip is found first, then the driver's report is parsed again from its
 * upload and compared with the trip, and then the office's approval is compared with the report.
 * The charge source is built from the trip only once both have passed. A trip that isn't a
 * confirmed delivery is a "conflict"; records that disagree are another failure, raised inside
 * `intact`.
 */
import { json, type Digest } from "../../field-protocol/checks";
import { parseWire } from "../../field-protocol/claim";
import { parseDownload } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";
import { parseReceipt } from "../../field-protocol/receipt";
import { parseReview, parseReviewResult } from "../../field-protocol/review-messages";
import type { FieldClaimRow, FieldState } from "../../field-protocol/state";
import { requireFinancial } from "../../money-book/financial-error";
import type { ChargeSource } from "../../money-book/model/snapshots";
import { quantity } from "../../trips/checks";
import type { Trip, TripReport } from "../../trips/trip";
import { intact } from "../store/stored-rows";

/** A delivery that a customer can be charged for, and the driver's report of it. */
export interface ConfirmedDelivery {
  source: ChargeSource;
  row: FieldClaimRow;
}

/**
 * The trip's delivery, as it is charged. The quantities are the trip's; the driver's report and the office's
 * approval are checked against them once more.
 */
export async function confirmedDelivery(
  state: FieldState,
  tripId: string,
  digest: Digest,
): Promise<ConfirmedDelivery> {
  const { companyId } = state;
  const trip = state.trips.find((other) => other.id === tripId && other.companyId === companyId);
  // A trip that isn't found, or is another company's, ends here too, since its state is undefined.
  requireFinancial(trip?.state === "confirmed" && trip.report?.outcome === "delivered", "conflict");
  const { report } = trip;
  const row = await intact(async () => {
    const found = await reportedDelivery(state, trip, report, digest);
    requireApproval(state, found);
    return found;
  });
  return { source: chargeSourceOf(trip, report), row };
}

/** The driver's report as it was sent. Refuses one that says something else than the trip. */
async function reportedDelivery(
  { companyId, claims, downloads }: FieldState,
  trip: Trip,
  report: TripReport,
  digest: Digest,
): Promise<FieldClaimRow> {
  // A missing row fails the next line as well, because its author is then undefined.
  const row = claims.find(({ claim }) => claim.sourceId === report.id);
  ensure(row?.authorId === report.authorId && row.receipt.review === "approved");
  const author = { companyId, userId: row.authorId };
  const stored = downloads.find(({ receiptId }) => receiptId === row.claim.downloadId);
  const download = parseDownload(stored, author);
  ensure(download.tripId === trip.id);

  const { claim } = await parseWire(row.wire, download, digest);
  // The claim is kept twice, as the upload and in parsed form. Comparing both as JSON catches a
  // change to either one.
  ensure(json(claim) === json(row.claim) && claim.kind === "delivery");
  parseReceipt(row.receipt, claim, row.wire, author);
  const { outcome, receiver, actual } = claim.payload;
  // The upload keeps the receiver as typed, the trip keeps it trimmed: " J. Santos " has to match
  // "J. Santos".
  ensure(outcome === "delivered" && receiver.trim() === report.receiver && report.failureReason === null);
  // The loop below looks only at the trip's own lines. Equal lengths are what refuse an extra one,
  // such as three reported lines for a trip of two.
  ensure(report.actual.length === trip.lines.length && actual.length === trip.lines.length);
  for (const { id, unit } of trip.lines) {
    const sent = actual.find(({ lineId }) => lineId === id);
    // The driver sent text and the trip holds thousandths, so "7.5" is converted to 7500 before
    // the two are compared.
    ensure(sent && quantity(sent.quantity, unit, true) === deliveredQuantity(report, id));
  }
  ensure(isSameSet(report.photoIds, photoIdsOf(row)));
  return row;
}

/** The office's approval of this very version of the report, with every photo seen. */
function requireApproval({ companyId, reviews }: FieldState, row: FieldClaimRow): void {
  const approval = reviews.find(({ receipt }) => receipt.claimId === row.claim.sourceId);
  ensure(approval);
  const { requestId, actorId, bytes, receipt } = approval;
  // An approval counts for one version of the report: given for version 2, it doesn't cover a row
  // that says 3.
  ensure(receipt.requestId === requestId && receipt.reviewVersion === row.receipt.reviewVersion);
  // `bytes` is the review request as JSON text, so the photos that the office saw are read from
  // the request itself.
  const review = parseReview(JSON.parse(bytes));
  ensure(review.companyId === companyId && isSameSet(review.viewedPhotoIds, photoIdsOf(row)));
  // The result isn't used. The call is here to refuse a receipt that doesn't fit the request or
  // the person who made it.
  parseReviewResult({ status: "reviewed", receipt }, review, actorId);
}

/**
 * Labels and units come from the trip, and the company's id is repeated on each part and line, so
 * that each can be checked by itself.
 */
function chargeSourceOf({ id: tripId, companyId, ...trip }: Trip, report: TripReport): ChargeSource {
  const { customer, site } = trip;
  return {
    id: tripId,
    companyId,
    version: trip.version,
    state: "confirmed",
    customer: { id: customer.id, companyId, label: customer.label },
    site: { id: site.id, companyId, customerId: site.customerId, label: site.label },
    report: { id: report.id, companyId, tripId, confirmed: true },
    lines: trip.lines.map(({ id, materialId, label, unit }) => ({
      id,
      companyId,
      tripId,
      materialId,
      label,
      unit,
      quantityMilli: deliveredQuantity(report, id),
    })),
  };
}

function deliveredQuantity({ actual }: TripReport, lineId: string): number {
  const line = actual.find((other) => other.lineId === lineId);
  // `chargeSourceOf` calls this outside `intact`, so the failure has to name its own code.
  ensure(line, "unavailable");
  return line.quantity;
}

function photoIdsOf({ claim }: FieldClaimRow): string[] {
  return claim.evidence.map(({ id }) => id);
}

function isSameSet(some: readonly string[], others: readonly string[]): boolean {
  // Sorting copies leaves the callers' lists alone and makes order irrelevant. Repeats do count:
  // two of the same id don't equal one.
  return json([...some].sort()) === json([...others].sort());
}
