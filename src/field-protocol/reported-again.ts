import { receiptReferenceKey } from "../money-book/receipts/references";
import { isLikeTrip, type FieldDownload } from "./download";
import type { FieldClaimRow } from "./state";

interface Report extends Pick<FieldClaimRow, "claim" | "authorId"> {
  readonly download: FieldDownload;
}

/** Whether a payment that the book refuses was reported again: the book takes it only with another reference. */
export function hasNewReference(refused: Report, later: Report): boolean {
  const [before, after] = [refused.claim, later.claim];
  return (
    before.kind === "collection" &&
    after.kind === "collection" &&
    receiptReferenceKey(before.payload.reference) !== receiptReferenceKey(after.payload.reference) &&
    isSameMoney(refused, later)
  );
}

/** Whether money of an earlier assignment was reported again: that has to be from an assignment that still holds. */
export function hasNewAssignment(earlier: Report, later: Report): boolean {
  const { tripId, assignmentVersion } = later.download;
  const isSameTrip = tripId === earlier.download.tripId;
  const isSameAssignment = isSameTrip && assignmentVersion === earlier.download.assignmentVersion;
  // Who reports an expense on a later day often leaves the date that the form proposes.
  const isAnyDay = isSameTrip || isLikeTrip(later.download, earlier.download);
  return !isSameAssignment && isSameMoney(earlier, later, isAnyDay);
}

/** The same sum on the same day, from the same driver. For a collection, of the same customer. */
function isSameMoney(one: Report, other: Report, isAnyDay = false): boolean {
  if (one.authorId !== other.authorId) return false;
  if (one.claim.kind === "expense" && other.claim.kind === "expense") {
    const [payload, again] = [one.claim.payload, other.claim.payload];
    return (
      (isAnyDay || payload.incurredDate === again.incurredDate) &&
      payload.paymentClaim === again.paymentClaim &&
      Number(payload.amountPesos) === Number(again.amountPesos)
    );
  }
  if (one.claim.kind !== "collection" || other.claim.kind !== "collection") return false;
  const [payload, again] = [one.claim.payload, other.claim.payload];
  // No two payments have the same reference, whatever their dates. Two of the same sum may well be instalments.
  const isSameReference = receiptReferenceKey(payload.reference) === receiptReferenceKey(again.reference);
  return (
    one.download.customerId === other.download.customerId &&
    (isSameReference || payload.receivedDate === again.receivedDate) &&
    Number(payload.amountPesos) === Number(again.amountPesos)
  );
}
