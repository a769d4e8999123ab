import { useState } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { DeliveryReview } from "../../../field-protocol/review-messages";
import type { ReviewSnapshot } from "../../../field/office/review-controller";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { tripNo } from "../../../ui/kit/trip-words";
import { FieldProofs } from "../drivers-reports/field-proofs";
import { RetainedOriginal } from "../open-requests/retained-original";

export interface RetainedReviewProps {
  runtime: FieldRuntime;
  lease: CompanySessionLease;
  original: DeliveryReview;
  reviews: ReviewSnapshot;
}

/** An approval whose outcome is open. Only who has seen the photos again may send it again. */
export function RetainedReview({ runtime, lease, original, reviews }: RetainedReviewProps) {
  const { review } = runtime;
  const { busy, notFound, refused, isUnreadable, refusal, rows } = reviews;
  const [reopenedIds, setReopenedIds] = useState<readonly string[]>([]);
  const row: FieldInboxRow | undefined = rows.find(({ claim }) => claim.sourceId === original.claimId);
  const mayRetry = notFound && !refused;
  const isSeen = original.viewedPhotoIds.every((id) => reopenedIds.includes(id));
  return (
    <RetainedOriginal
      title="Check an unconfirmed review"
      requestId={original.requestId}
      about={row && `Trip ${tripNo(row.download.tripId)} · ${row.download.customerName}`}
      explanation="Keep this review save. Check its result before trying the same review again."
      busy={busy}
      checkLabel="Check original delivery review result"
      onCheck={() => void review.result(original, lease)}
      retry={
        mayRetry
          ? {
              label: "Retry the confirmed absent original review",
              disabled: !row || !isSeen,
              onPress: () => void review.retry(original, lease),
            }
          : undefined
      }
      onDiscard={refused ? () => void review.discard(original, lease) : undefined}
      isUnreadable={isUnreadable}
      refusal={refusal}
    >
      {mayRetry && row && <FieldProofs runtime={runtime} row={row} busy={busy} onViewed={setReopenedIds} />}
    </RetainedOriginal>
  );
}
