import { receiptReferenceKey } from "../money-book/receipts/references";
import type { FieldDownload } from "./download";
import type { FieldClaimRow } from "./state";

export interface Report extends Pick<FieldClaimRow, "claim" | "authorId"> {
  readonly download: Pick<FieldDownload, "customerId">;
}

/**
 * Whether `later` is the same payment, reported again because the book had refused its reference: then only the
 * reference is another.
 */
export function isReportedAgain({ claim, authorId, download }: Report, later: Report): boolean {
  if (claim.kind !== "collection" || later.claim.kind !== "collection") return false;
  const { amountPesos, receivedDate, reference } = later.claim.payload;
  return (
    later.authorId === authorId &&
    later.download.customerId === download.customerId &&
    receivedDate === claim.payload.receivedDate &&
    Number(amountPesos) === Number(claim.payload.amountPesos) &&
    receiptReferenceKey(reference) !== receiptReferenceKey(claim.payload.reference)
  );
}
