import type { MoneyBook } from "../money-book/book/money-book";
import type { MoneyEvent } from "../money-book/model/events";
import type { ActorFacts } from "../money-book/model/snapshots";
import type { Trip } from "../trips/trip";
import { authorize, json, type Digest } from "./checks";
import { parseWire, type FieldClaim } from "./claim";
import type { FieldDownload } from "./download";
import { ensure } from "./field-error";
import { parseReceipt } from "./receipt";
import { assignmentVersion, type FieldClaimRow, type FieldState } from "./state";

/** A driver's report of money, with the download that it answers. */
export interface ClaimSource {
  row: FieldClaimRow;
  download: FieldDownload;
}

type MoneyClaim = Exclude<FieldClaim, { kind: "delivery" }>;

/** Ties an event of the money book to the driver's report that it was made of. */
export interface AdmissionLink {
  protocol: 1;
  companyId: string;
  sourceId: string;
  requestId: string;
  sha256: string;
  authorId: string;
  /** The request id of the money event. It follows from the upload, so that no report enters the book twice. */
  bookId: string;
  kind: MoneyClaim["kind"];
  capturedAt: string;
  admittedBy: string;
  admittedAt: string;
}

/** Finds a report of money, which must still be what its driver sealed. */
export async function financialSource(
  state: FieldState,
  sourceId: string,
  digest: Digest,
): Promise<ClaimSource> {
  const row = state.claims.find(({ claim }) => claim.sourceId === sourceId);
  const download = state.downloads.find(
    ({ receiptId, userId }) => receiptId === row?.claim.downloadId && userId === row.authorId,
  );
  ensure(
    row && download && row.claim.kind !== "delivery" && row.claim.companyId === state.companyId,
    "forbidden",
  );
  const { claim } = await parseWire(row.wire, download, digest);
  ensure(json(claim) === json(row.claim), "unavailable");
  parseReceipt(row.receipt, claim, row.wire, { companyId: state.companyId, userId: row.authorId });
  return { row, download };
}

/** The report's trip, which must still be the trip that the driver was sent on. */
export function requireCurrentFinancialSource(state: FieldState, source: ClaimSource): Trip {
  const trip = currentFinancialTrip(state, source);
  ensure(trip, "conflict");
  return trip;
}

/** The report's trip, or undefined once nobody can take in the report or decide on it any more. */
export function currentFinancialTrip(state: FieldState, { row, download }: ClaimSource): Trip | undefined {
  const trip = state.trips.find(({ id }) => id === download.tripId);
  const isCurrent =
    row.receipt.review === "needs_review" &&
    trip &&
    trip.state !== "draft" &&
    trip.state !== "cancelled" &&
    trip.companyId === state.companyId &&
    trip.driverId === row.authorId &&
    trip.customer.id === download.customerId &&
    assignmentVersion(state, trip.id) === download.assignmentVersion;
  return isCurrent ? trip : undefined;
}

/** Makes a driver's report the driver's own command to the money book, on the word of the office member who opened it. */
export function admissionEvent(
  money: Pick<MoneyBook, "companyId" | "revision">,
  state: FieldState,
  source: ClaimSource,
  actor: ActorFacts,
  admittedAt: string,
): { event: MoneyEvent; link: AdmissionLink } {
  authorize(actor, state.companyId, true);
  ensure(money.companyId === state.companyId, "forbidden");
  const trip = requireCurrentFinancialSource(state, source);
  const { claim, wire, authorId } = source.row;
  ensure(claim.kind !== "delivery", "forbidden");
  const { companyId, sourceId, requestId, kind, capturedAt } = claim;
  const link: AdmissionLink = {
    protocol: 1,
    companyId,
    sourceId,
    requestId,
    sha256: wire.sha256,
    authorId,
    bookId: bookIdOf(wire.sha256),
    kind,
    capturedAt,
    admittedBy: actor.userId,
    admittedAt,
  };
  return { event: moneyEvent(claim, link, trip, money.revision), link };
}

/** Requires a stored link to be the one that this report was admitted with. */
export function matchAdmission(link: AdmissionLink, { row: { claim, wire, authorId } }: ClaimSource): void {
  ensure(
    link.protocol === 1 &&
      link.companyId === claim.companyId &&
      link.sourceId === claim.sourceId &&
      link.requestId === claim.requestId &&
      link.kind === claim.kind &&
      link.capturedAt === claim.capturedAt &&
      link.authorId === authorId &&
      link.sha256 === wire.sha256 &&
      link.bookId === bookIdOf(wire.sha256),
    "conflict",
  );
}

export function bookIdOf(wireSha256: string): string {
  return `field_${wireSha256}`;
}

function moneyEvent(
  claim: MoneyClaim,
  { companyId, authorId, bookId: requestId, admittedAt: at }: AdmissionLink,
  { id: tripId, customer }: Trip,
  expectedRevision: number,
): MoneyEvent {
  // The office member vouches for the report: it counts as made with the driver's authenticator.
  const actor: ActorFacts = { companyId, userId: authorId, role: "driver", active: true, aal: "aal2" };
  const trip = { id: tripId, companyId, driverId: authorId, active: true };
  if (claim.kind === "expense") {
    const attachments = claim.evidence;
    return { actor, command: { ...claim.payload, kind: "submit", requestId, tripId, attachments }, at, trip };
  }
  const customerId = customer.id;
  return {
    actor,
    command: {
      ...claim.payload,
      kind: "submit-collection",
      requestId,
      expectedRevision,
      tripId,
      customerId,
    },
    at,
    collectionTrip: { ...trip, customerId },
    receiptCustomer: { id: customerId, companyId, label: customer.label, active: true },
    cashDriver: { id: authorId, companyId, label: "Original field Driver", role: "driver", active: true },
  };
}
