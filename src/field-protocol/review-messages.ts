import { deepFreeze, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { isWhole } from "../basics/whole-numbers";
import { canonicalCopy } from "../money-book/canonical-json";
import { id } from "../trips/checks";
import { LONGEST_REASON, MOST_PHOTOS } from "../trips/rules";
import { exact, iso } from "./checks";
import { ensure } from "./field-error";

/** The office's approval of one delivery report. */
export interface DeliveryReview {
  protocol: 1;
  companyId: string;
  requestId: string;
  /** The report's source id. */
  claimId: string;
  /** The review version that the reviewer saw. */
  expectedVersion: number;
  viewedPhotoIds: readonly string[];
  /** Why the owner accepts a report without its proof; empty for a plain approval. */
  exceptionReason: string;
}

export interface ReviewReceipt {
  protocol: 1;
  companyId: string;
  userId: string;
  requestId: string;
  claimId: string;
  reviewVersion: number;
  reviewedAt: string;
}

export type ReviewResult = { status: "reviewed"; receipt: ReviewReceipt } | { status: "not_found" };

export function parseReview(review: unknown): DeliveryReview {
  exact(review, "protocol companyId requestId claimId expectedVersion viewedPhotoIds exceptionReason");
  const { viewedPhotoIds: photoIds, exceptionReason: reason } = review;
  ensure(review.protocol === 1);
  id(review.companyId);
  id(review.requestId);
  id(review.claimId);
  ensure(isWhole(review.expectedVersion, 1));
  ensure(
    Array.isArray(photoIds) && photoIds.length <= MOST_PHOTOS && new Set(photoIds).size === photoIds.length,
  );
  for (const photoId of photoIds as unknown[]) id(photoId);
  ensure(isTextUpTo(reason, LONGEST_REASON));
  return deepFreeze(canonicalCopy(review)) as unknown as DeliveryReview;
}

/** Checks the server's reply against the review and the reviewer it must answer. */
export function parseReviewResult(reply: unknown, review: DeliveryReview, reviewerId: string): ReviewResult {
  ensure(isRecord(reply) && Object.hasOwn(reply, "status"));
  if (reply["status"] === "not_found") {
    exact(reply, "status");
    return deepFreeze({ status: "not_found" });
  }
  exact(reply, "status receipt");
  ensure(reply.status === "reviewed");
  const { receipt } = reply;
  exact(receipt, "protocol companyId userId requestId claimId reviewVersion reviewedAt");
  ensure(
    receipt.protocol === 1 &&
      receipt.companyId === review.companyId &&
      receipt.userId === reviewerId &&
      receipt.requestId === review.requestId &&
      receipt.claimId === review.claimId &&
      receipt.reviewVersion === review.expectedVersion + 1,
    "unavailable",
  );
  iso(receipt.reviewedAt);
  return deepFreeze(canonicalCopy(reply)) as unknown as ReviewResult;
}
