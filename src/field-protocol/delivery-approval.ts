/*
 * Turns a reviewer's approval of a delivery report into one saved change: the claim becomes
 * approved, its trip is confirmed, and the review and an audit entry are added. The request is
 * parsed before the transaction opens. Inside it, a request id that is already known is answered
 * first, then the mode that merely asks for a result; after that, claim, trip and photos are
 * checked and the new state is saved. `recheck` runs before each answer, and on the approving path
 * also just before the save.
 */
import type { ActorFacts } from "../money-book/model/snapshots";
import { approveMissingProof, confirm } from "../trips/rules";
import type { Trip } from "../trips/trip";
import { json, sendMode, type SendMode } from "./checks";
import { ensure } from "./field-error";
import { callerOf } from "./member-caller";
import { parseReview, parseReviewResult, type DeliveryReview, type ReviewResult } from "./review-messages";
import type { FieldServer, FieldServerTransaction } from "./server-ports";
import { withTrip, type FieldClaimRow, type FieldState } from "./state";

/** Fails unless the report's photos are all there, and this reviewer has seen them. */
type RequireProof = (
  transaction: FieldServerTransaction,
  reviewer: ActorFacts,
  row: FieldClaimRow,
) => Promise<void>;

/** Approves a delivery report, and with it settles the trip. A repeated review gets its first receipt. */
export function createDeliveryApproval(
  server: FieldServer,
  requireProof: RequireProof,
): (token: string, review: DeliveryReview, mode: SendMode) => Promise<ReviewResult> {
  return async (token, wanted, mode) => {
    const review = parseReview(wanted);
    // This text is stored with the review, so that a later request under the same id can be
    // compared as a whole.
    const bytes = json(review);
    sendMode(mode);
    const { companyId, requestId, claimId } = review;
    return server.transaction(companyId, token, async (transaction) => {
      const { state } = transaction;
      const { actor, recheck } = await callerOf(transaction, companyId, "field");
      const earlier = state.reviews.find((row) => row.requestId === requestId);
      if (earlier) {
        // This must come before the claim is looked at: after the first approval the claim no
        // longer needs a review, and `awaitingReview` would turn a mere repetition into a
        // conflict.
        ensure(earlier.actorId === actor.userId && earlier.bytes === bytes, "conflict");
        await recheck();
        return parseReviewResult({ status: "reviewed", receipt: earlier.receipt }, review, actor.userId);
      }
      if (mode === "result") {
        await recheck();
        return parseReviewResult({ status: "not_found" }, review, actor.userId);
      }

      const { row, trip } = awaitingReview(state, review);
      const viewed = new Set(review.viewedPhotoIds);
      const photos = row.claim.evidence;
      // The set drops duplicates, so equal sizes and every photo found mean that both lists name
      // the same photos. Of three photos, having viewed two is forbidden, and so is naming a
      // fourth.
      ensure(viewed.size === photos.length && photos.every((photo) => viewed.has(photo.id)), "forbidden");
      await requireProof(transaction, actor, row);
      await recheck();

      const reviewedAt = transaction.now();
      // Claim and receipt get the same number: a review that expected version 1 makes it 2, and
      // another one that still expects 1 is then a conflict.
      const reviewVersion = row.receipt.reviewVersion + 1;
      const receipt = {
        protocol: 1,
        companyId,
        userId: actor.userId,
        requestId,
        claimId,
        reviewVersion,
        reviewedAt,
      };
      // Parsed before the save, so that a receipt in the wrong form stops the approval while
      // nothing is stored yet.
      const result = parseReviewResult({ status: "reviewed", receipt }, review, actor.userId);
      ensure(result.status === "reviewed");
      const approved = { ...row, receipt: { ...row.receipt, review: "approved" as const, reviewVersion } };
      await transaction.save({
        ...state,
        revision: state.revision + 1,
        trips: withTrip(state, confirmed(trip, actor, review)),
        claims: state.claims.map((other) => (other === row ? approved : other)),
        reviews: [...state.reviews, { requestId, actorId: actor.userId, bytes, receipt: result.receipt }],
        audit: [
          ...state.audit,
          { actorId: actor.userId, kind: "delivery-approved", sourceId: claimId, at: reviewedAt },
        ],
      });
      await recheck();
      return result;
    });
  };
}

/** The delivery report that the review names, and its trip, both still waiting for this very review. */
function awaitingReview(state: FieldState, { claimId, expectedVersion }: DeliveryReview) {
  const row = state.claims.find(({ claim }) => claim.sourceId === claimId);
  ensure(
    row?.claim.kind === "delivery" &&
      row.receipt.review === "needs_review" &&
      row.receipt.reviewVersion === expectedVersion,
    "conflict",
  );
  // The claim leads to its trip by way of the download it was made from. If either is missing, no
  // trip is found and the check below fails.
  const download = state.downloads.find(({ receiptId }) => receiptId === row.claim.downloadId);
  const trip = state.trips.find(({ id }) => id === download?.tripId);
  ensure(
    trip?.state === "reported" && trip.report?.id === claimId && trip.report.authorId === row.authorId,
    "conflict",
  );
  return { row, trip };
}

/**
 * `confirm` gets the version of `accepted`, not of `trip`, because approving the missing proof
 * comes first and hands back a trip of its own.
 */
function confirmed(trip: Trip, actor: ActorFacts, { claimId, exceptionReason }: DeliveryReview): Trip {
  const accepted =
    exceptionReason === "" ? trip : approveMissingProof(trip, actor, trip.version, claimId, exceptionReason);
  return confirm(accepted, actor, accepted.version);
}
