import { useState } from "react";
import type { FieldReviewController, ReviewSnapshot } from "../../../field/office/review-controller";
import { useSnapshot } from "../../../ui/use-snapshot";

/**
 * The reports as they were when the controller last had nothing under way, and what it says of its work
 * now. An approval that is being sent is kept already: the screen must not call it unconfirmed yet.
 */
export function useReviews(review: FieldReviewController): ReviewSnapshot {
  const now = useSnapshot(review);
  const [settled, setSettled] = useState(now);
  if (!now.busy && now !== settled) setSettled(now);
  return now.busy ? { ...settled, busy: true, message: now.message } : now;
}
