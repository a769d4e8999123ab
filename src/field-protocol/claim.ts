import { manilaDate } from "../basics/dates";
import { deepFreeze } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { canonicalCopy } from "../money-book/canonical-json";
import { expenseText, requireDay, validateExpenseDraft } from "../money-book/checks";
import { requireCost } from "../money-book/cost-error";
import {
  MAX_EXPENSE_PHOTOS,
  validateExpenseAttachments,
  type ExpenseAttachment,
} from "../money-book/costs/photos";
import { parseOperationRequest } from "../money-book/messages/operation-request";
import type { PaymentClaim, PaymentMethod } from "../money-book/model/commands";
import { formatPesos, type Centavos, type CostCategory } from "../money-book/money";
import { validateReceivedMoney } from "../money-book/receipts/customer-receipt";
import { LONGEST_REFERENCE } from "../money-book/receipts/references";
import { id, quantity } from "../trips/checks";
import { LONGEST_REASON, MOST_PHOTOS } from "../trips/rules";
import { exact, fingerprint, iso, json, nameText, protocolVersion, type Digest } from "./checks";
import { GRANT_LIFETIME_MS, knownTime, type FieldDownload } from "./download";
import { ensure, type FieldErrorReason } from "./field-error";

export interface DeliveryPayload {
  outcome: "delivered" | "failed";
  receiver: string;
  /** Why the delivery failed. For one that succeeded, any remark. */
  reason: string;
  actual: readonly { lineId: string; quantity: string }[];
}

export interface ExpensePayload {
  category: CostCategory;
  amountPesos: string;
  incurredDate: string;
  description: string;
  paymentClaim: PaymentClaim;
}

export interface CollectionPayload {
  amountPesos: string;
  receivedDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
}

interface PayloadsByKind {
  delivery: DeliveryPayload;
  expense: ExpensePayload;
  collection: CollectionPayload;
}
export type FieldClaimKind = keyof PayloadsByKind;
export type FieldClaimPayload = PayloadsByKind[FieldClaimKind];

interface ClaimOf<Kind extends FieldClaimKind> {
  protocol: 1;
  companyId: string;
  /** The report's own id; a delivery becomes the trip's report under it. */
  sourceId: string;
  requestId: string;
  downloadId: string;
  /** SHA-256 of the download that this report answers. */
  snapshotHash: string;
  capturedAt: string;
  kind: Kind;
  payload: PayloadsByKind[Kind];
  evidence: readonly ExpenseAttachment[];
}

/** One report of a driver, captured against one download. */
export type FieldClaim = { [Kind in FieldClaimKind]: ClaimOf<Kind> }[FieldClaimKind];

/** What a report says, apart from what it answers. */
export type ReportContent = {
  [Kind in FieldClaimKind]: Pick<ClaimOf<Kind>, "kind" | "payload">;
}[FieldClaimKind];

/**
 * Whether a quantity of a failed delivery is just the planned one, with which the form began. If it were shown,
 * people would take it for delivered.
 */
export const isLeftAsPlanned = (
  { outcome }: Pick<DeliveryPayload, "outcome">,
  quantityText: string,
  plannedMilli: number,
): boolean => outcome === "failed" && Math.round(Number(quantityText) * 1000) === plannedMilli;

/** A claim's exact bytes on their way to the server, with their hash. */
export interface FieldWire {
  protocol: 1;
  companyId: string;
  bytes: string;
  sha256: string;
}

/** How many photos a report may have. */
export const MOST_PHOTOS_BY_KIND: Readonly<Record<FieldClaimKind, number>> = {
  delivery: MOST_PHOTOS,
  expense: MAX_EXPENSE_PHOTOS,
  collection: 0,
};
export const LONGEST_WIRE = 64_000;
const DAY_MS = 86_400_000;
/** Far more than any trip costs, and little enough that all reports of a company still add up exactly. */
const MOST_REPORTED: Centavos = 100_000_000_000;

/**
 * Checks a report before it is first saved. The money book has stricter rules than `parseClaim`. A report that
 * breaks them could never be entered or paid, so it is refused here, in the book's sentences.
 */
export function parseNewClaim(claim: FieldClaim, download: FieldDownload, now: number): FieldClaim {
  return parseClaimUntil(latestDay(claim, download, now), claim, download);
}

/**
 * The same check at the server, where a refusal is final. It accepts the next day's date, too: the phone's
 * clock may be ahead of the server's, or the server's behind.
 */
export const parseArrivedClaim = (claim: FieldClaim, download: FieldDownload, now: number): FieldClaim =>
  parseClaimUntil(manilaDate(now + DAY_MS), claim, download);

function parseClaimUntil(today: string, claim: FieldClaim, download: FieldDownload): FieldClaim {
  if (claim.kind === "collection") {
    // Checked here first: the book's own refusals use the names of the office's form, such as "Verification note".
    expenseText(claim.payload.note, "Collection note");
    const hasReference = claim.payload.reference.trim() !== "";
    requireCost(
      hasReference,
      `Collection reference is required (up to ${LONGEST_REFERENCE} characters).`,
      "reference",
    );
    requireReportable(validateReceivedMoney(claim.payload, today));
  }
  if (claim.kind === "expense") {
    const { payload, evidence: attachments } = claim;
    const expense = { ...payload, tripId: download.tripId, attachments };
    requireNewExpense(expense, today);
  }
  return parseClaim(claim, download);
}

/** The last day that an entry may name. */
function latestDay({ capturedAt }: FieldClaim, download: FieldDownload, now: number): string {
  const captured = Date.parse(capturedAt);
  // The phone's clock is behind. The true day is at the latest the one on which its time offline ends.
  if (captured < Date.parse(download.downloadedAt))
    return manilaDate(knownTime([download], now) + GRANT_LIFETIME_MS);
  // A report may be begun before midnight and saved after it, or on a phone whose clock is ahead. If its date
  // were more than a day ahead, the office could neither approve nor reject it until that date has come.
  return manilaDate(Math.max(now, Math.min(captured, now + DAY_MS)));
}

/** The book takes expenses that the office could never decide on or pay. They are refused here. */
export function requireNewExpense(expense: { readonly incurredDate: string }, today: string): void {
  requireReportable(validateExpenseDraft(expense));
  requireDay(expense.incurredDate <= today, "Incurred date cannot be in the future.", today);
}

/**
 * Two reports of trillions add up to more than a number holds exactly: their trip's costs could never be read
 * again.
 */
function requireReportable(amount: Centavos): void {
  requireCost(amount <= MOST_REPORTED, `One report can be of up to ${formatPesos(MOST_REPORTED)}.`, "amount");
}

/** Checks a claim against the download it answers. */
export function parseClaim(claim: unknown, download: FieldDownload): FieldClaim {
  protocolVersion(claim);
  exact(
    claim,
    "protocol companyId sourceId requestId downloadId snapshotHash capturedAt kind payload evidence",
  );
  const { kind, payload, evidence } = claim;
  ensure(claim.companyId === download.companyId && claim.downloadId === download.receiptId);
  id(claim.sourceId);
  id(claim.requestId);
  fingerprint(claim.snapshotHash);
  iso(claim.capturedAt);
  requirePhotos(kind, evidence);
  if (kind === "delivery") requireDelivery(payload, download);
  else requireMoneyClaim(claim, download);
  return deepFreeze(canonicalCopy(claim)) as unknown as FieldClaim;
}

/** Opens an upload: its bytes must be those that were sealed, and answer this very download. */
export async function parseWire(
  wire: unknown,
  download: FieldDownload,
  digest: Digest,
): Promise<{ wire: FieldWire; claim: FieldClaim }> {
  protocolVersion(wire);
  exact(wire, "protocol companyId bytes sha256");
  const { bytes, sha256 } = wire;
  ensure(wire.companyId === download.companyId);
  ensure(isTextUpTo(bytes, LONGEST_WIRE));
  fingerprint(sha256);
  ensure((await digest(bytes)) === sha256, "conflict");
  const claim = parseClaim(JSON.parse(bytes), download);
  ensure(claim.snapshotHash === (await digest(json(download))), "conflict");
  return { wire: wire as unknown as FieldWire, claim };
}

/** Requires no more photos than a report of this kind may have, and no photo twice. */
export function requirePhotos(
  kind: unknown,
  photos: unknown,
  reason: FieldErrorReason = "invalid",
): asserts photos is readonly ExpenseAttachment[] {
  const most = kind === "delivery" || kind === "expense" ? MOST_PHOTOS_BY_KIND[kind] : 0;
  ensure(Array.isArray(photos) && photos.length <= most, reason);
  const photoIds = new Set<string>();
  for (const photo of photos as readonly ExpenseAttachment[]) {
    // Checked one by one, because a delivery may have more photos than the money book takes at once.
    validateExpenseAttachments([photo]);
    ensure(!photoIds.has(photo.id), reason);
    photoIds.add(photo.id);
  }
}

function requireDelivery(payload: unknown, download: FieldDownload): void {
  exact(payload, "outcome receiver reason actual");
  const { outcome, receiver, reason, actual } = payload;
  ensure(outcome === "delivered" || outcome === "failed");
  ensure(isTextUpTo(receiver, 160));
  ensure(isTextUpTo(reason, LONGEST_REASON));
  if (outcome === "failed") nameText(reason, LONGEST_REASON);
  ensure(Array.isArray(actual) && actual.length === download.lines.length);
  const open = new Map<unknown, string>(download.lines.map((line) => [line.id, line.unit]));
  for (const line of actual as unknown[]) {
    exact(line, "lineId quantity");
    const unit = open.get(line.lineId);
    ensure(unit);
    open.delete(line.lineId);
    quantity(line.quantity, unit, true);
  }
}

/** The money book's own check of the command that this claim will become. */
function requireMoneyClaim(
  { companyId, requestId, kind, payload, evidence }: Record<keyof FieldClaim, unknown>,
  { tripId, customerId }: FieldDownload,
): void {
  ensure(kind === "expense" || kind === "collection");
  let command: object;
  if (kind === "expense") {
    exact(payload, "category amountPesos incurredDate description paymentClaim");
    command = { ...payload, kind: "submit", requestId, tripId, attachments: evidence };
  } else {
    exact(payload, "amountPesos receivedDate method reference note");
    command = { ...payload, kind: "submit-collection", requestId, tripId, customerId };
  }
  parseOperationRequest({ protocol: 1, companyId, command });
}
