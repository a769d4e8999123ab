import { receiptReferenceKey } from "../money-book/receipts/references";
import type { FieldDownload } from "./download";
import type { FieldClaimRow } from "./state";

interface Report extends Pick<FieldClaimRow, "claim" | "authorId"> {
  readonly download: Pick<FieldDownload, "customerId" | "tripId" | "assignmentVersion">;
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
  const isSameAssignment =
    tripId === earlier.download.tripId && assignmentVersion === earlier.download.assignmentVersion;
  return !isSameAssignment && isSameMoney(earlier, later);
}

/** The same sum on the same day, from the same driver. For a collection, of the same customer. */
function isSameMoney(one: Report, other: Report): boolean {
  if (one.authorId !== other.authorId) return false;
  if (one.claim.kind === "expense" && other.claim.kind === "expense") {
    const [payload, again] = [one.claim.payload, other.claim.payload];
    return (
      payload.incurredDate === again.incurredDate &&
      payload.paymentClaim === again.paymentClaim &&
      Number(payload.amountPesos) === Number(again.amountPesos)
    );
  }
  if (one.claim.kind !== "collection" || other.claim.kind !== "collection") return false;
  const [payload, again] = [one.claim.payload, other.claim.payload];
  return (
    one.download.customerId === other.download.customerId &&
    payload.receivedDate === again.receivedDate &&
    Number(payload.amountPesos) === Number(again.amountPesos)
  );
}
