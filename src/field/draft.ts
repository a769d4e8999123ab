import type { ExpenseAttachment } from "../money-book/costs/photos";
import type { PaymentClaim, PaymentMethod } from "../money-book/model/commands";
import type { CostCategory } from "../money-book/money";
import type { DeliveryPayload, FieldClaimKind } from "../field-protocol/claim";
import type { FieldDownload } from "../field-protocol/download";

/**
 * A report as its driver enters it. It carries the entries of every kind; those of the other kinds
 * keep their defaults. Texts are kept as typed.
 */
export interface FieldDraft {
  readonly companyId: string;
  readonly userId: string;
  /** The assignment that the report answers, whole. */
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
  readonly category: CostCategory;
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
