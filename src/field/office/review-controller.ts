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
import { createRefusedOriginals, DISCARDED, OriginalRefused, REFUSED } from "./refused-originals";

export interface ReviewSnapshot {
  /** The company's uploaded reports. */
  readonly rows: readonly FieldInboxRow[];
  /** The approval whose outcome is open. Until it is settled, nothing else can be approved. */
  readonly original: DeliveryReview | null;
  /** The server has no result of the original: it may be sent again with `retry`. */
  readonly notFound: boolean;
  /** The server will never take the original, and has no result of it: it may be given up with `discard`. */
  readonly refused: boolean;
  readonly busy: boolean;
  /** The sentence that the screen shows; empty for none. */
  readonly message: string;
}

/** How the office approves drivers' delivery reports, one at a time. Other calls while one runs do nothing. */
export interface FieldReviewController {
  getSnapshot(): ReviewSnapshot;
  subscribe(listener: () => void): () => void;
  clear(): void;
  refresh(): Promise<void>;
  /**
   * Rejects, and changes nothing, when the row is no longer one of the snapshot's, or something is
   * kept already. The screen catches that: what it showed was out of date.
   */
  confirm(
    row: FieldInboxRow,
    lease: CompanySessionLease,
    viewedPhotoIds: readonly string[],
    exceptionReason: string,
  ): Promise<void>;
  /** Asks what became of the original. */
  result(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
  retry(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
  discard(original: DeliveryReview, lease: CompanySessionLease): Promise<void>;
}

/** The company's server. Replies to a review are checked here. */
export interface ReviewService {
  inbox(companyId: string, token: string): Promise<readonly unknown[]>;
  review(token: string, review: DeliveryReview, mode: SendMode): Promise<unknown>;
}

const NOTHING: ReviewSnapshot = {
  rows: [],
  original: null,
  notFound: false,
  refused: false,
  busy: false,
  message: "",
};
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
  const refusals = createRefusedOriginals();
  /** Whether nothing was cleared since the operation under way began. */
  let isOpenSince = opened.next();
  /** The reports were asked for while an operation from before the clearing was still at work. */
  let isReadingDue = false;

  function publish(changes: Partial<Omit<ReviewSnapshot, "refused">>) {
    const next = { ...state.get(), ...changes };
    state.set({ ...next, refused: refusals.mayDiscard(next.original) });
  }

  /** Office staff may review deliveries without their authenticator, an owner may not. */
  function reviewerLease(): CompanySessionLease {
    const lease = currentLease();
    ensure(lease?.online === true && lease.expiresAt > now(), "forbidden");
    authorize(lease, lease.companyId, "field");
    return lease;
  }

  function requireLease(lease: CompanySessionLease) {
    ensure(reviewerLease() === lease, "forbidden");
  }

  /** What was asked for, if the lease that it was asked under still holds. */
  async function under<Value>(lease: CompanySessionLease, asked: Promise<Value>): Promise<Value> {
    const value = await asked;
    requireLease(lease);
    return value;
  }

  async function run(step: (lease: CompanySessionLease) => Promise<void>): Promise<void> {
    if (flight.busy()) return;
    isOpenSince = opened.next();
    await flight.run(async () => {
      publish({ busy: true, message: "" });
      try {
        await step(reviewerLease());
      } catch (failure) {
        const message = failure instanceof OriginalRefused ? failure.message : NOT_CONFIRMED;
        if (isOpenSince()) publish({ message });
      }
    });
    if (isReadingDue) await refresh();
    else publish({ busy: flight.busy() });
  }

  /** What the lease before has left at work ends first. Without the reading after it, the list would seem empty. */
  async function refresh(): Promise<void> {
    isReadingDue = flight.busy() && !isOpenSince();
    await run(async (lease) => {
      const bytes = await under(lease, store.reviewOriginal(lease));
      const original = bytes === null ? null : parseReview(JSON.parse(bytes));
      ensure(original === null || original.companyId === lease.companyId, "unavailable");
      const rows = await readRows(lease);
      publish({ rows, original, notFound: false });
    });
  }

  /** The same for all that is done with a kept original: it must be the one that the screen shows. */
  async function settle(
    original: DeliveryReview,
    lease: CompanySessionLease,
    step: () => Promise<void>,
    isOffered = () => true,
  ): Promise<void> {
    const isHeld = () => original !== null && state.get().original === original && isOffered();
    if (!isHeld() || currentLease() !== lease) return;
    await run(async (held) => {
      ensure(held === lease && isHeld(), "conflict");
      await step();
    });
  }

  async function readRows(lease: CompanySessionLease): Promise<readonly FieldInboxRow[]> {
    const rows = await under(lease, service.inbox(lease.companyId, lease.token));
    return rows as readonly FieldInboxRow[];
  }

  /** Sends the original, or asks for its result. False when the server has none. */
  async function exchange(
    original: DeliveryReview,
    lease: CompanySessionLease,
    mode: SendMode,
  ): Promise<boolean> {
    const ask = () => service.review(lease.token, original, mode);
    const reply = await (mode === "post" ? refusals.post(original, ask) : ask());
    const result = parseReviewResult(reply, original, lease.userId);
    requireLease(lease);
    if (result.status === "not_found") {
      ensure(mode === "result", "unavailable");
      return false;
    }
    const { receipt } = result;
    const check = () => requireLease(lease);
    await under(lease, store.completeReview(lease, json(original), receipt, check));
    const rows = state.get().rows.map((row) => approved(row, receipt));
    publish({ rows, original: null, notFound: false, message: CONFIRMED });
    return true;
  }

  /** True when the server has no result. The reports are then read anew: a colleague may have been faster. */
  async function isAbsent(original: DeliveryReview, lease: CompanySessionLease): Promise<boolean> {
    if (await exchange(original, lease, "result")) return false;
    // What was asked for is known, also when the list doesn't come.
    const rows = await readRows(lease).catch(() => state.get().rows);
    requireLease(lease);
    refusals.markAbsent(original);
    if (rows.some((row) => isReviewedSince(row, original))) refusals.markRefused(original);
    publish({ rows, notFound: true });
    return true;
  }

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
      await run(async (held) => {
        ensure(held === lease && state.get().rows.includes(row), "forbidden");
        const original = parseReview({
          protocol: 1,
          companyId: lease.companyId,
          requestId: newId(),
          claimId: row.claim.sourceId,
          expectedVersion: row.receipt.reviewVersion,
          viewedPhotoIds,
          exceptionReason,
        });
        await under(
          lease,
          store.retainReview(lease, json(original), () => requireLease(lease)),
        );
        publish({ original, notFound: false });
        await exchange(original, lease, "post");
      });
    },

    result: (original, lease) =>
      settle(original, lease, async () => {
        if (!(await isAbsent(original, lease))) return;
        publish({ message: refusals.mayDiscard(original) ? REFUSED : NOT_FOUND });
      }),

    retry: (original, lease) =>
      settle(
        original,
        lease,
        async () => {
          publish({ notFound: false });
          await exchange(original, lease, "post");
        },
        () => state.get().notFound,
      ),

    discard: (original, lease) =>
      settle(
        original,
        lease,
        async () => {
          // Asked a last time: an earlier post may have been on its way for long.
          if (!(await isAbsent(original, lease))) return;
          const check = () => requireLease(lease);
          await under(lease, store.discardReview(lease, json(original), check));
          publish({ original: null, notFound: false, message: DISCARDED });
        },
        () => state.get().refused,
      ),
  };
}

function approved(row: FieldInboxRow, { claimId, reviewVersion }: ReviewReceipt): FieldInboxRow {
  if (row.claim.sourceId !== claimId) return row;
  return { ...row, receipt: { ...row.receipt, review: "approved", reviewVersion } };
}

/** Versions only rise: an approval of an earlier one is never taken again. */
function isReviewedSince({ claim, receipt }: FieldInboxRow, original: DeliveryReview): boolean {
  return claim.sourceId === original.claimId && receipt.reviewVersion > original.expectedVersion;
}
