import { createGeneration } from "../../basics/generation";
import { createObservable } from "../../basics/observable";
import { createSingleFlight } from "../../basics/single-flight";
import { authorize, json, type SendMode } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { FieldInboxRow } from "../../field-protocol/intake";
import {
  parseReview,
  parseReviewResult,
  type DeliveryReview,
  type ReviewReceipt,
} from "../../field-protocol/review-messages";
import type { CompanySessionLease } from "../../session/company-session";
import type { DeviceStore } from "../device-store-port";
import {
  createKeptOriginal,
  NO_ORIGINAL,
  OriginalRefused,
  type OriginalSnapshot,
  type Settlement,
  type Step,
} from "./kept-original";

export interface ReviewSnapshot extends OriginalSnapshot<DeliveryReview> {
  /** The company's uploaded reports. */
  readonly rows: readonly FieldInboxRow[];
  /** The report whose approval the message tells of. */
  readonly approved: FieldInboxRow | null;
}

/** How the office approves drivers' delivery reports, one at a time. Other calls while one runs do nothing. */
export interface FieldReviewController {
  getSnapshot(): ReviewSnapshot;
  subscribe(listener: () => void): () => void;
  clear(): void;
  refresh(): Promise<void>;
  /**
   * Rejects, and changes nothing, when the row is no longer in the snapshot, or a request is kept already. The
   * screen catches that, because it was only out of date.
   */
  confirm(
    row: FieldInboxRow,
    lease: CompanySessionLease,
    viewedPhotoIds: readonly string[],
    exceptionReason: string,
  ): Promise<void>;
  /** Notes that nothing is left to do for a report that can't be approved. */
  seeTo(row: FieldInboxRow, lease: CompanySessionLease): Promise<void>;
  /** Asks what became of the original. */
  result(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
  retry(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
  discard(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
}

/** The company's server. Replies to a review are checked here. */
export interface ReviewService {
  inbox(companyId: string, token: string): Promise<readonly unknown[]>;
  review(token: string, review: DeliveryReview, mode: SendMode): Promise<unknown>;
  seeTo(companyId: string, token: string, sourceId: string): Promise<unknown>;
}

const NOTHING: ReviewSnapshot = { ...NO_ORIGINAL, rows: [], approved: null };
/** Said after every failure, also where no approval was kept. */
export const NOT_CONFIRMED =
  "Result not confirmed. Keep the original review and check its result before any retry.";
const NOT_FOUND = "Original review was not found. Only the same original may be retried.";
const CONFIRMED = "Office delivery review confirmed. Driver can sync to refresh its result.";

export function createFieldReviewController(
  store: Pick<DeviceStore, "reviewOriginal" | "retainReview" | "completeReview" | "discardReview">,
  service: ReviewService,
  currentLease: () => CompanySessionLease | null,
  newId: () => string,
  now: () => number = Date.now,
): FieldReviewController {
  const state = createObservable(NOTHING);
  const flight = createSingleFlight();
  const opened = createGeneration();
  /** Whether `clear` hasn't been called since the operation under way began. */
  let isOpenSince = opened.next();
  /** The reports must be read once the operation under way has ended, which began before `clear`. */
  let isReadingDue = false;

  const { publish, post, isOffered, settle } = createKeptOriginal(state, {
    send: (original: DeliveryReview, mode, { lease }) => service.review(lease.token, original, mode),
    parseResult: parseReviewResult,
    complete: (original, receipt, { lease, check }) =>
      store.completeReview(lease, json(original), receipt, check),
    discard: (original, { lease, check }) => store.discardReview(lease, json(original), check),
    confirmed(receipt) {
      const rows = state.get().rows.map((row) => reviewedBy(row, receipt));
      const approved = rows.find(({ claim }) => claim.sourceId === receipt.claimId) ?? null;
      return { rows, approved, message: CONFIRMED };
    },
    /** The reports are read anew: a colleague may have been faster. */
    async isOvertaken(original, step) {
      // The look-up has found its answer, even if the list can't be read.
      const rows = await readRows(step).catch(() => state.get().rows);
      step.check();
      publish({ rows });
      return rows.some((row) => isReviewedSince(row, original));
    },
    notFoundMessage: NOT_FOUND,
  });

  /** Office staff may review deliveries without their authenticator, an owner may not. */
  function reviewerLease(): CompanySessionLease {
    const lease = currentLease();
    ensure(lease?.online === true && lease.expiresAt > now(), "forbidden");
    authorize(lease, lease.companyId, "field");
    return lease;
  }

  async function run(work: (step: Step) => Promise<void>): Promise<void> {
    if (flight.busy()) return;
    isOpenSince = opened.next();
    await flight.run(async () => {
      publish({ busy: true, message: "", approved: null });
      try {
        const lease = reviewerLease();
        await work({ lease, check: () => ensure(reviewerLease() === lease, "forbidden") });
      } catch (failure) {
        const message = failure instanceof OriginalRefused ? failure.message : NOT_CONFIRMED;
        if (isOpenSince()) publish({ message });
      }
    });
    if (isReadingDue) await refresh();
    else publish({ busy: flight.busy() });
  }

  /** An operation from before `clear` ends first. Without the reading after it, the list would seem empty. */
  async function refresh(): Promise<void> {
    isReadingDue = flight.busy() && !isOpenSince();
    await run(async (step) => {
      const { lease, check } = step;
      const bytes = await store.reviewOriginal(lease);
      check();
      const original = bytes === null ? null : parseReview(JSON.parse(bytes));
      ensure(original === null || original.companyId === lease.companyId, "unavailable");
      const rows = await readRows(step);
      publish({ rows, original, notFound: false });
    });
  }

  async function readRows({ lease, check }: Step): Promise<readonly FieldInboxRow[]> {
    const rows = await service.inbox(lease.companyId, lease.token);
    check();
    return rows as readonly FieldInboxRow[];
  }

  const settling =
    (settlement: Settlement) => async (original: DeliveryReview, lease: CompanySessionLease) => {
      if (!isOffered(settlement, original) || currentLease() !== lease) return;
      await run(async (step) => {
        ensure(step.lease === lease, "conflict");
        await settle(settlement, original, step);
      });
    };

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,

    clear() {
      opened.next();
      isReadingDue = false;
      state.set({ ...NOTHING, busy: flight.busy() });
    },

    refresh,

    async confirm(row, lease, viewedPhotoIds, exceptionReason) {
      const { original: kept, rows } = state.get();
      const isOpen = kept === null && rows.includes(row) && row.receipt.review === "needs_review";
      ensure(isOpen && reviewerLease() === lease, "conflict");
      await run(async (step) => {
        ensure(step.lease === lease && state.get().rows.includes(row), "forbidden");
        const original = parseReview({
          protocol: 1,
          companyId: lease.companyId,
          requestId: newId(),
          claimId: row.claim.sourceId,
          expectedVersion: row.receipt.reviewVersion,
          viewedPhotoIds,
          exceptionReason,
        });
        await store.retainReview(lease, json(original), step.check);
        step.check();
        publish({ original, notFound: false });
        await post(original, step);
      });
    },

    seeTo: ({ claim }, lease) =>
      run(async (step) => {
        ensure(step.lease === lease, "forbidden");
        await service.seeTo(lease.companyId, lease.token, claim.sourceId);
        step.check();
        publish({ rows: await readRows(step) });
      }),

    result: settling("result"),
    retry: settling("retry"),
    discard: settling("discard"),
  };
}

function reviewedBy(row: FieldInboxRow, { claimId, reviewVersion }: ReviewReceipt): FieldInboxRow {
  if (row.claim.sourceId !== claimId) return row;
  return { ...row, receipt: { ...row.receipt, review: "approved", reviewVersion } };
}

/** Versions only rise, so an approval of an earlier version will never be taken. */
function isReviewedSince({ claim, receipt }: FieldInboxRow, original: DeliveryReview): boolean {
  return claim.sourceId === original.claimId && receipt.reviewVersion > original.expectedVersion;
}
