import { expect, test } from "vitest";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import { createTrip, dispatch } from "../../../test-support/records/dispatch";
import { reviewOf } from "../../../test-support/records/field";
import { at, COMPANY, office } from "../../../test-support/records/money";
import { json } from "../../field-protocol/checks";
import type { ReviewReceipt } from "../../field-protocol/review-messages";

const none = () => {};
const refuse = () => {
  throw new Error("another lease");
};
const review = json(reviewOf());
const otherReview = json(reviewOf({ requestId: "review-2" }));
const trip = dispatch(createTrip(7));
const receipt: ReviewReceipt = {
  protocol: 1,
  companyId: COMPANY,
  userId: office.userId,
  requestId: "review-1",
  claimId: "report-1",
  reviewVersion: 2,
  reviewedAt: at(1),
};

async function openOffice() {
  const phone = openFieldPhone();
  await phone.store.initialize();
  return phone;
}

test("a review is kept until its own receipt comes, or until it is given up", async () => {
  const { storage, store } = await openOffice();
  await expect(store.retainReview(office, review, refuse)).rejects.toThrow("another lease");
  expect(await store.reviewOriginal(office)).toBeNull();
  await expect(store.retainReview({ ...office, companyId: "south" }, review, none)).rejects.toThrow(
    "forbidden",
  );
  await store.retainReview(office, review, none);
  await expect(store.retainReview(office, otherReview, none)).rejects.toThrow("conflict");
  await expect(store.dispatch.retain(office, json(trip), none)).rejects.toThrow("conflict");

  const { store: nextRun } = openFieldPhone(await storage.afterKill());
  expect(await nextRun.reviewOriginal(office)).toBe(review);
  for (const foreign of [{ reviewVersion: 3 }, { userId: "office-2" }, { claimId: "report-2" }]) {
    const complete = nextRun.completeReview(office, review, { ...receipt, ...foreign }, none);
    await expect(complete).rejects.toThrow("unavailable");
  }
  await expect(nextRun.completeReview(office, review, receipt, refuse)).rejects.toThrow("another lease");
  await expect(nextRun.discardReview(office, otherReview, none)).rejects.toThrow("conflict");
  await expect(nextRun.discardReview(office, review, refuse)).rejects.toThrow("another lease");
  expect(await nextRun.reviewOriginal(office)).toBe(review);

  await nextRun.completeReview(office, review, receipt, none);
  expect(await nextRun.reviewOriginal(office)).toBeNull();
  await nextRun.retainReview(office, otherReview, none);
  await nextRun.discardReview(office, otherReview, none);
  expect(await nextRun.pending(office)).toMatchObject({ review: null });
  await nextRun.dispatch.retain(office, json(trip), none);
});

test("a dispatch request is kept until it is settled or given up, and never one that could not be read", async () => {
  const { store, transaction } = await openOffice();
  const { dispatch: originals } = store;
  const bytes = json(trip);
  for (const unreadable of [` ${bytes}`, json({ ...trip, companyId: "south" }), '{"requestId":"trip-1"}']) {
    await expect(originals.retain(office, unreadable, none)).rejects.toThrow("unavailable");
  }
  await expect(originals.retain(office, bytes, refuse)).rejects.toThrow("another lease");
  expect(await originals.original(office, none)).toBeNull();

  for (const settle of [originals.complete, originals.discard]) {
    await originals.retain(office, bytes, none);
    expect(await originals.original(office, none)).toEqual(trip);
    await expect(store.retainReview(office, review, none)).rejects.toThrow("conflict");
    await expect(store.admit(office)).rejects.toThrow("conflict");
    await store.admit(office, { protocol: "dispatch", bytes });
    await expect(settle(office, json(dispatch(createTrip(8))), none)).rejects.toThrow("conflict");
    await expect(settle(office, bytes, refuse)).rejects.toThrow("another lease");
    await settle(office, bytes, none);
    await expect(settle(office, bytes, none)).rejects.toThrow("conflict");
  }

  await originals.retain(office, bytes, none);
  await transaction((connection) =>
    connection.exec("UPDATE field_dispatch_originals SET bytes = replace(bytes, 'sand', 'pipe')"),
  );
  await expect(originals.original(office, none)).rejects.toThrow("unavailable");
});
