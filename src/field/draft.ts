import { manilaDate } from "../basics/dates";
import { deepFreeze } from "../basics/records";
import { json, type Digest } from "../field-protocol/checks";
import type { DeliveryPayload, FieldClaim, FieldClaimKind, ReportContent } from "../field-protocol/claim";
import { knownTime, type FieldDownload, type FieldOwner } from "../field-protocol/download";
import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { PaymentClaim, PaymentMethod } from "../money-book/model/commands";
import type { DriverCategory } from "../money-book/money";
import { quantityLabel } from "../trips/quantity-label";

/**
 * A report as its driver enters it. It carries the entries of every kind; those of the other kinds
 * keep their defaults. Texts are kept as typed.
 */
export interface FieldDraft {
  readonly companyId: string;
  readonly userId: string;
  /** The downloaded trip that the report is about. */
  readonly download: FieldDownload;
  readonly kind: FieldClaimKind;
  /** The unlock under which the draft is edited: a screen from before a lock can't change it. */
  readonly interactionId: string;
  /** The report's own id; it also names the folder of its photos. */
  readonly sourceId: string;
  readonly requestId: string;
  readonly capturedAt: string;
  readonly outcome: DeliveryPayload["outcome"];
  readonly receiver: string;
  /** Why a delivery failed, or a note. */
  readonly reason: string;
  /** What was delivered of each line, in the order of the download's lines. */
  readonly actual: readonly string[];
  /** In pesos. */
  readonly amount: string;
  /** When an expense was incurred, or a collection received: "YYYY-MM-DD". */
  readonly date: string;
  /** What an expense was for, or the note of a collection. */
  readonly description: string;
  readonly category: DriverCategory;
  readonly paymentClaim: Exclude<PaymentClaim, "unpaid">;
  readonly method: PaymentMethod;
  readonly reference: string;
  readonly photos: readonly ExpenseAttachment[];
}

/** A draft as it is kept around a photo, in case the phone ends the app while the camera is open. */
export interface DraftCheckpoint {
  readonly protocol: 1;
  /** Raised by one with each write of the same draft. */
  readonly revision: number;
  /** The photo attempt: the checkpoint before it and the one after it name the same. */
  readonly attemptId: string;
  /** "pending" from before the camera or the picker opens until its photo is in the draft. */
  readonly phase: "pending" | "ready";
  readonly draft: Omit<FieldDraft, "interactionId">;
}

/** Begins a report: as if the whole plan were delivered, or a toll paid today from the driver's own money. */
export function newFieldDraft(
  { companyId, userId }: FieldOwner,
  download: FieldDownload,
  kind: FieldClaimKind,
  newId: () => string,
  now: number,
  interactionId: string,
): FieldDraft {
  return deepFreeze({
    companyId,
    userId,
    download,
    kind,
    interactionId,
    sourceId: newId(),
    requestId: newId(),
    capturedAt: new Date(now).toISOString(),
    outcome: "delivered",
    receiver: "",
    reason: "",
    actual: download.lines.map(({ quantityMilli }) => quantityLabel(quantityMilli)),
    amount: "",
    date: manilaDate(knownTime([download], now)),
    description: "",
    category: "toll",
    paymentClaim: "personal_funds",
    method: "cash",
    reference: "",
    photos: [],
  });
}

/** Whether the driver has entered anything, and not taken it back. */
export function hasEntries(draft: FieldDraft): boolean {
  const { download, kind, capturedAt, interactionId, photos } = draft;
  const untouched = newFieldDraft(draft, download, kind, () => "", Date.parse(capturedAt), interactionId);
  return photos.length > 0 || json(contentOf(draft)) !== json(contentOf(untouched));
}

/** The report as it will be sent, with the texts as they were typed. It is not checked yet. */
export async function draftClaim(draft: DraftCheckpoint["draft"], digest: Digest): Promise<FieldClaim> {
  const { companyId, sourceId, requestId, capturedAt, download, photos } = draft;
  return {
    protocol: 1,
    companyId,
    sourceId,
    requestId,
    downloadId: download.receiptId,
    snapshotHash: await digest(json(download)),
    capturedAt,
    evidence: photos,
    ...contentOf(draft),
  };
}

export function contentOf(draft: DraftCheckpoint["draft"]): ReportContent {
  const { kind, download, outcome, receiver, reason, amount, date, description } = draft;
  if (kind === "delivery") {
    const actual = download.lines.map(({ id }, index) => ({ lineId: id, quantity: draft.actual[index]! }));
    return { kind, payload: { outcome, receiver, reason, actual } };
  }
  if (kind === "expense") {
    const { category, paymentClaim } = draft;
    return {
      kind,
      payload: { category, amountPesos: amount, incurredDate: date, description, paymentClaim },
    };
  }
  const { method, reference } = draft;
  return { kind, payload: { amountPesos: amount, receivedDate: date, method, reference, note: description } };
}
