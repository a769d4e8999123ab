import { expect, test } from "vitest";
import { broken } from "../../test-support/broken";
import { photo } from "../../test-support/records/field";
import { at, COMPANY, office } from "../../test-support/records/money";
import { parseReview, parseReviewResult } from "./review-messages";

const review = {
  protocol: 1,
  companyId: COMPANY,
  requestId: "review-1",
  claimId: "report-1",
  expectedVersion: 3,
  viewedPhotoIds: Array.from({ length: 8 }, (_, n) => photo(n).id),
  exceptionReason: "x".repeat(500),
};

test("every place in a review is checked, and in the reply to it", () => {
  const parsed = parseReview(review);
  expect(parsed).toEqual(review);
  for (const wrong of [
    ...broken(review),
    { ...review, expectedVersion: 0 },
    { ...review, viewedPhotoIds: [...review.viewedPhotoIds, photo(8).id] },
    { ...review, viewedPhotoIds: [photo(1).id, photo(1).id] },
    { ...review, exceptionReason: "x".repeat(501) },
  ]) {
    expect(() => parseReview(wrong), JSON.stringify(wrong)).toThrow(/^(invalid|Invalid ID)$/);
  }

  const receipt = {
    protocol: 1,
    companyId: COMPANY,
    userId: office.userId,
    requestId: "review-1",
    claimId: "report-1",
    reviewVersion: 4,
    reviewedAt: at(1),
  };
  const parse = (reply: unknown) => parseReviewResult(reply, parsed, office.userId);
  expect(parse({ status: "not_found" })).toEqual({ status: "not_found" });
  expect(parse({ status: "reviewed", receipt })).toEqual({ status: "reviewed", receipt });
  for (const reply of [{ status: "not_found", receipt }, ...broken({ status: "reviewed", receipt })]) {
    expect(() => parse(reply), JSON.stringify(reply)).toThrow(/^(invalid|unavailable)$/);
  }
});
