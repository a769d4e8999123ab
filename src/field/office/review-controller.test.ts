/*
 * Runs the review controller against an in-memory intake and a phone store, to show that an
 * approval ends up settled once despite lost calls, faster colleagues, restarts and changed
 * leases. `openOffice` builds a fresh world, and its `desk` is the shared, mutable switchboard:
 * the wrapped service and the lease getter read it at call time, so a test can change it between
 * steps. Tests refresh before they approve, because `confirm` takes only a row object of the
 * current snapshot. They then compare the snapshot, the requests pending on the phone and the
 * posted ids.
 */
import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { withMoments } from "../../../test-support/moments";
import { openFieldPhone } from "../../../test-support/phone/field-phone";
import {
  deliveryClaim,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
  uuid,
} from "../../../test-support/records/field";
import { at, COMPANY, driver, office, owner } from "../../../test-support/records/money";
import { createFieldStore, leaseOf } from "../../../test-support/server/field-server";
import { FieldError } from "../../field-protocol/field-error";
import type { CompanySessionLease } from "../../session/company-session";
import { createFieldReviewController, type FieldReviewController } from "./review-controller";

const PHOTOS = [photo(1).id];
const NOT_CONFIRMED = "Result not confirmed. Keep the original review and check its result before any retry.";
const CONFIRMED = "Office delivery review confirmed. Driver can sync to refresh its result.";
const REFUSED =
  "The server refused this request and has no saved result for it. You may discard it, or retry this exact request.";
const DISCARDED = "Refused request discarded. Nothing was saved. New work can continue.";
const NOTHING = {
  rows: [],
  approved: null,
  original: null,
  notFound: false,
  refused: false,
  busy: false,
  message: "",
};

/** A company with one delivery report, whose photo both of its reviewers have seen, and the phone of one of them. */
async function openOffice() {
  const intake = memoryIntake((await createFieldStore()).server);
  const [download] = await intake.download(COMPANY, driver.userId);
  await intake.intake(COMPANY, driver.userId, sealed(deliveryClaim(download!)), "post");
  // Both reviewers must have loaded the photo, or the intake refuses their approval; the
  // colleague's approval depends on this as well.
  for (const { userId } of [office, owner]) {
    await (await intake.openProof(COMPANY, userId, "report-1", PHOTOS[0]!)).loaded();
  }
  let phone = openFieldPhone();
  await phone.store.initialize();

  // Shared by all controllers of this world, so one started after a restart can't repeat an id.
  // The first is `uuid(901)`.
  let ids = 900;
  const desk = {
    lease: leaseOf(office) as CompanySessionLease | null,
    /** What is lost of the next post. */
    lost: null as "post" | "answer" | null,
    /** Runs while the app waits for a call. */
    moment: () => {},
    beforeInbox: async () => {},
    posted: [] as string[],
  };
  const service: typeof intake = {
    ...intake,
    async inbox(companyId, token) {
      await desk.beforeInbox();
      return intake.inbox(companyId, token);
    },
    async review(token, review, mode) {
      // Only posts get lost; look-ups pass through. The switch is reset before the outcome, so one
      // setting costs exactly one post and the retry goes through.
      const lost = mode === "post" ? desk.lost : null;
      if (mode === "post") {
        desk.lost = null;
        // Counts attempts, including those that never reach the intake.
        desk.posted.push(review.requestId);
      }
      // Thrown before the intake is called, so nothing is saved. A lost "answer" is thrown after
      // the call, when the approval is already saved; the controller sees the same error in both
      // cases.
      if (lost === "post") throw new FieldError("unavailable");
      const reply = await intake.review(token, review, mode);
      if (lost === "answer") throw new FieldError("unavailable");
      return reply;
    },
  };
  // Reads `phone` when called, so a start after `restart` works on the reopened storage. The clock
  // stands still at `at(60)`.
  const start = () =>
    createFieldReviewController(
      withMoments(phone.store, () => desk.moment()),
      withMoments(service, () => desk.moment()),
      () => desk.lease,
      () => uuid((ids += 1)),
      () => Date.parse(at(60)),
    );

  return {
    desk,
    intake,
    start,
    async restart() {
      phone = openFieldPhone(await phone.storage.afterKill());
      return start();
    },
    pending: () => phone.store.pending(office),
    // Goes straight to the intake, so it can't be lost and isn't listed in `desk.posted`.
    colleagueApproves: () => intake.review(owner.userId, reviewOf({ requestId: "faster" }), "post"),
  };
}

const approve = (review: FieldReviewController, lease: CompanySessionLease) =>
  review.confirm(review.getSnapshot().rows[0]!, lease, PHOTOS, "");
const approvedRow = { receipt: { review: "approved", reviewVersion: 2 } };
const CONFIRMED_ROW = { rows: [approvedRow], approved: approvedRow, message: CONFIRMED };

test.each(["post", "answer"] as const)(
  "an approval whose %s was lost is settled once, also by the next app run",
  async (lost) => {
    for (const isKilled of [false, true]) {
      const { desk, start, restart, pending } = await openOffice();
      const lease = desk.lease!;
      let review = start();
      await review.refresh();
      desk.lost = lost;
      await approve(review, lease);
      expect(review.getSnapshot()).toMatchObject({
        original: { claimId: "report-1" },
        message: NOT_CONFIRMED,
        notFound: false,
        refused: false,
        busy: false,
      });
      // A kept original blocks a second approval before anything is run or sent.
      await expect(approve(review, lease)).rejects.toThrow("conflict");

      if (isKilled) {
        review = await restart();
        await review.refresh();
      }
      const original = review.getSnapshot().original!;
      // None of these four calls may do anything: retry and discard aren't offered before a
      // look-up, an equal lease is not the same lease object, and a copied original is not the one
      // in the snapshot. Had a look-up run, the original would be gone or `notFound` true.
      await review.retry(original, lease);
      await review.discard(original, lease);
      await review.result(original, leaseOf(office));
      await review.result({ ...original }, lease);
      expect(review.getSnapshot()).toMatchObject({ original, notFound: false });

      // The list stays unreadable from here on. The look-up must still count, and the approved row
      // below can only come from the receipt, not from a new reading.
      desk.beforeInbox = () => Promise.reject(new FieldError("unavailable"));
      await review.result(original, lease);
      if (lost === "post") {
        expect(review.getSnapshot()).toMatchObject({
          original,
          notFound: true,
          refused: false,
          message: "Original review was not found. Only the same original may be retried.",
        });
        await review.retry(original, lease);
      }
      expect(review.getSnapshot()).toMatchObject({ ...NOTHING, ...CONFIRMED_ROW });
      // A lost post is sent twice and a lost answer once, but under one request id, so the set
      // holds a single entry.
      expect(new Set(desk.posted)).toEqual(new Set([original.requestId]));
      expect(await pending()).toMatchObject({ review: null });
    }
  },
);

test("an approval that a colleague forestalled can be given up, whenever they did it", async () => {
  type Office = Awaited<ReturnType<typeof openOffice>>;
  const ways: Record<string, (world: Office, review: FieldReviewController) => Promise<void>> = {
    async "before it was sent"({ desk, colleagueApproves }, review) {
      await colleagueApproves();
      await approve(review, desk.lease!);
    },
    // The look-up finds no result, and the list read after it shows the report at version 2, above
    // the version the approval expected. Together these allow giving it up without another post.
    async "after it was lost"({ desk, colleagueApproves }, review) {
      desk.lost = "post";
      await approve(review, desk.lease!);
      await colleagueApproves();
      await review.result(review.getSnapshot().original!, desk.lease!);
    },
    // Here the look-up comes while the report is still open, so it only offers a retry. The
    // refusal of that retry supplies the second half.
    async "before it was sent again"({ desk, colleagueApproves }, review) {
      desk.lost = "post";
      await approve(review, desk.lease!);
      const original = review.getSnapshot().original!;
      await review.result(original, desk.lease!);
      await colleagueApproves();
      await review.retry(original, desk.lease!);
    },
  };
  for (const [way, happen] of Object.entries(ways)) {
    const world = await openOffice();
    const { desk, start, pending } = world;
    const review = start();
    await review.refresh();
    await happen(world, review);
    const { original, refused, message } = review.getSnapshot();
    // `way` is compared with itself only so that a failure names its case.
    expect({ way, refused, message }).toEqual({ way, refused: true, message: REFUSED });

    // After leaving the page and coming back, the user can still give the approval up.
    await review.refresh();
    expect(review.getSnapshot()).toMatchObject({ original, refused: true, notFound: false });
    // The original is taken from the snapshot again, because the refresh parsed a new object from
    // the stored bytes and the old one would be ignored.
    await review.discard(review.getSnapshot().original!, desk.lease!);
    expect(review.getSnapshot()).toMatchObject({ ...NOTHING, rows: [approvedRow], message: DISCARDED });
    expect(await pending()).toEqual({ operation: null, billing: null, review: null, dispatch: null });
  }
});

test("an approval that arrives late is confirmed, not given up", async () => {
  const { desk, intake, start } = await openOffice();
  const review = start();
  await review.refresh();
  desk.lost = "post";
  await approve(review, desk.lease!);
  const original = review.getSnapshot().original!;
  // The approval arrives after its result was asked for, and before the reports are read.
  desk.beforeInbox = async () => {
    // Posts the very same request, past the wrapper, once the look-up has already answered that
    // there is none.
    await intake.review(office.userId, original, "post");
  };
  await review.result(original, desk.lease!);
  // The approval itself raised the report's version, which in the list looks just like a
  // colleague's. So discarding is offered, and must still end in the saved result.
  expect(review.getSnapshot()).toMatchObject({ original, refused: true });
  await review.discard(original, desk.lease!);
  expect(review.getSnapshot()).toMatchObject({ ...NOTHING, ...CONFIRMED_ROW });
});

test("a refusal that may pass leaves nothing but to send the same approval again", async () => {
  const { desk, intake, start } = await openOffice();
  const review = start();
  await review.refresh();
  // The workspace was closed: photos have to be looked at again.
  intake.clearProofReads();
  await approve(review, desk.lease!);
  const original = review.getSnapshot().original!;
  await review.result(original, desk.lease!);
  await review.retry(original, desk.lease!);
  // A post refused for unseen photos is no final refusal, so `refused` stays false even though the
  // look-up found nothing.
  expect(review.getSnapshot()).toMatchObject({ original, refused: false, message: NOT_CONFIRMED });
  await (await intake.openProof(COMPANY, office.userId, "report-1", PHOTOS[0]!)).loaded();
  await review.result(original, desk.lease!);
  await review.retry(original, desk.lease!);
  expect(review.getSnapshot()).toMatchObject({ original: null, message: CONFIRMED });
});

test("whenever the lease changes, nothing is shown under the next one, and the report is approved once", async () => {
  let isInterrupted = true;
  // Round 1 changes the lease at the first awaited call of the approval, round 2 at the second,
  // and so on. The loop ends with the first round whose approval finishes in fewer than `count`
  // calls, which therefore ran undisturbed.
  for (let count = 1; isInterrupted; count += 1) {
    const { desk, start, pending } = await openOffice();
    const review = start();
    await review.refresh();
    let moments = 0;
    desk.moment = () => {
      moments += 1;
      if (moments !== count) return;
      desk.lease = leaseOf(office, { leaseId: "lease-2" });
      review.clear();
    };
    await approve(review, desk.lease!);
    desk.moment = () => {};
    isInterrupted = moments >= count;
    // `toEqual` also rules out a leftover message or busy flag from the interrupted run.
    if (isInterrupted) expect(review.getSnapshot()).toEqual(NOTHING);

    const lease = desk.lease!;
    await review.refresh();
    const { original, rows } = review.getSnapshot();
    // Depending on the moment, the request was kept, never kept, or already settled. A kept one is
    // looked up, and the retry does nothing if that settled it; an open report is approved anew;
    // an approved one needs nothing.
    if (original) {
      await review.result(original, lease);
      await review.retry(original, lease);
    } else if (rows[0]!.receipt.review === "needs_review") {
      await approve(review, lease);
    }
    expect(review.getSnapshot()).toMatchObject({ original: null, rows: [approvedRow] });
    expect(await pending()).toMatchObject({ review: null });
    // Holds over both leases: whatever was posted again was the same request.
    expect(new Set(desk.posted).size).toBe(1);
  }
});

test("the reports are read under a new lease although the reading under the last one isn't over", async () => {
  const { desk, start } = await openOffice();
  const review = start();
  const last = deferred();
  desk.beforeInbox = () => last.promise;
  const reading = review.refresh();
  await expect.poll(() => review.getSnapshot().busy).toBe(true);
  desk.lease = leaseOf(office, { leaseId: "lease-2" });
  review.clear();
  // Returns without reading, since the first reading is still under way; it only notes that
  // another is due.
  await review.refresh();
  desk.beforeInbox = async () => {};
  last.resolve();
  // Resolves after the due reading too, because the first run starts that one before it ends.
  await reading;
  expect(review.getSnapshot()).toMatchObject({ rows: [{ claim: { sourceId: "report-1" } }], busy: false });
});

test("only who may review gets to, and only what they see", async () => {
  const { desk, start, pending } = await openOffice();
  const review = start();
  const staff = leaseOf(office, { aal: "aal1" });
  desk.lease = staff;
  await review.refresh();
  const { rows } = review.getSnapshot();
  expect(rows).toHaveLength(1);
  // In turn: no lease, an owner without the authenticator, a driver, an offline lease, and one
  // expiring at exactly the controller's present time, which already counts as expired.
  for (const lease of [
    null,
    leaseOf(owner, { aal: "aal1" }),
    leaseOf(driver),
    leaseOf(office, { online: false }),
    leaseOf(office, { expiresAt: Date.parse(at(60)) }),
  ]) {
    desk.lease = lease;
    await expect(approve(review, lease!)).rejects.toThrow("forbidden");
    // Unlike `confirm`, a refused refresh resolves and reports by message, and the rows read
    // earlier stay.
    await review.refresh();
    expect(review.getSnapshot()).toMatchObject({ rows, message: NOT_CONFIRMED });
  }

  desk.lease = staff;
  await expect(approve(review, leaseOf(office))).rejects.toThrow("conflict");
  // The overlong reason fails while the request is being built, before it is kept or posted, so
  // the report remains open for approval.
  await review.confirm(rows[0]!, staff, PHOTOS, "x".repeat(501));
  expect(review.getSnapshot()).toMatchObject({ original: null, message: NOT_CONFIRMED });
  expect(await pending()).toMatchObject({ review: null });
  await review.refresh();
  // The refresh brought new row objects, so a row from the earlier snapshot is out of date even
  // with equal contents.
  await expect(review.confirm(rows[0]!, staff, PHOTOS, "")).rejects.toThrow("conflict");
  await approve(review, staff);
  expect(review.getSnapshot()).toMatchObject({ rows: [approvedRow], message: CONFIRMED });
  await expect(approve(review, staff)).rejects.toThrow("conflict");
  expect(desk.posted).toHaveLength(1);
});
