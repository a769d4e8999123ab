import { deepFreeze, isRecord } from "../basics/records";
import { createSingleFlight } from "../basics/single-flight";
import { isWhole } from "../basics/whole-numbers";
import type { CompanySessionLease } from "../session/company-session";
import { exact, type Digest, type SendMode } from "./checks";
import type { FieldWire } from "./claim";
import { isDriverOnline } from "./driver-lease";
import { AlreadyReported, ensure, FieldError, HeldBackReport } from "./field-error";
import {
  validateQueue,
  type BlockedReason,
  type FieldQueueRecord,
  type FieldQueueRows,
  type FieldGrant,
} from "./queue";
import { parseReceipt } from "./receipt";

/** The photo is missing or damaged on this phone. */
export class UnreadableEvidence extends HeldBackReport {}

/** The photo did not arrive, while the server answers: the line is too slow for it, or breaks too often. */
export class LateEvidence extends HeldBackReport {}

/** The company's storage said no to the photo, after all of it was sent: it may have no room left. */
export class RefusedEvidence extends HeldBackReport {}

/**
 * Sends a report to the server, or asks for its result; the caller checks the answer. After a `HeldBackReport`
 * only this report waits. Any other "unavailable", such as a lost network, ends the drain.
 */
export interface FieldTransport {
  send(wire: FieldWire, token: string, mode: SendMode): Promise<unknown>;
  /**
   * Whether the report has photos. They are uploaded before it, which takes minutes over a slow line, and no
   * other report waits for that.
   */
  takesLong?(wire: FieldWire): boolean;
}

export interface FieldSynchronizer {
  /**
   * One drain of the queue, of at most `limit` reports. While one runs, another is refused as busy.
   * Fails with `HeldBackReport` at its end when some report has to wait.
   */
  sync(limit?: number): Promise<{ processed: number; busy: boolean }>;
  /** Stops the synchronizer for good, also while it drains the queue. */
  dispose(): void;
}

const USUAL_LIMIT = 10;
const SIDE_BY_SIDE = 3;
const GREATEST_LIMIT = 20;
/** How many reports that the server has lost are asked about in a drain beside the others. */
const MOST_LOST = 40;
/** Reports that may have been sent come first: they are settled before anything new is sent. */
const TURN = { uncertain: 0, saved: 1, uploaded: 4, blocked: 5 };
/**
 * Of the reports that have arrived, only deliveries that wait for the office have news to come. Behind a busy day's
 * other reports, their approval would be seen a week later.
 */
const AWAITED_TURN = 3;
/**
 * Reports that were posted twice in vain come after new ones: a photo that is too large for the line takes
 * minutes, and many drivers keep the app open for less.
 */
const STUCK = { turn: 2, attempts: 2 };

export function createFieldSynchronizer(
  grant: FieldGrant,
  rows: FieldQueueRows,
  transport: FieldTransport,
  digest: Digest,
  getLease: () => CompanySessionLease | null,
  now: () => number = Date.now,
  /** Picks the reports that this synchronizer is for. */
  isIncluded: (record: FieldQueueRecord) => boolean = () => true,
): FieldSynchronizer {
  const flight = createSingleFlight();
  let disposed = false;

  function captureLease(): CompanySessionLease {
    const lease = getLease();
    ensure(!disposed && isDriverOnline(lease, now(), grant), "forbidden");
    return lease;
  }

  async function drain(limit: number): Promise<number> {
    const lease = captureLease();
    /** After every wait: nothing more is sent or stored under another lease than the drain began with. */
    const requireLease = () => ensure(captureLease() === lease, "forbidden");

    async function replace(current: FieldQueueRecord, changes: Partial<FieldQueueRecord>) {
      const next = deepFreeze({ ...current, ...changes, version: current.version + 1 });
      ensure(await rows.update(current, next, requireLease), "conflict");
      return next;
    }

    const ask = ({ wire }: FieldQueueRecord, mode: SendMode) => transport.send(wire, lease.token, mode);

    /** Stores the receipt that the server answers with. False when the server has none. */
    async function takeReply(record: FieldQueueRecord, asked: Promise<unknown>): Promise<boolean> {
      const reply = await asked;
      requireLease();
      ensure(isRecord(reply), "unavailable");
      ensure(reply["status"] === "received" || reply["status"] === "not_found", "unavailable");
      if (reply["status"] === "not_found") {
        exact(reply, "status");
        return false;
      }
      exact(reply, "status receipt");
      const claim = await validateQueue(record, grant, digest);
      requireLease();
      const receipt = parseReceipt(reply.receipt, claim, record.wire, grant);
      const { receipt: held } = record;
      ensure(
        !held || (receipt.receivedAt === held.receivedAt && receipt.reviewVersion >= held.reviewVersion),
        "conflict",
      );
      await replace(record, { transfer: "uploaded", receipt });
      requireLease();
      return true;
    }

    /**
     * Asks for a report's result or posts it, until it is taken in or refused for good. Fails otherwise.
     * `asked` is the result, where it was asked for ahead of the report's turn.
     */
    async function settle(record: FieldQueueRecord, asked?: Promise<unknown>): Promise<void> {
      let current = record;
      try {
        if (record.transfer !== "saved") {
          if (await takeReply(record, asked ?? ask(record, "result"))) return;
          // A server that was restored from a backup may never know this report again.
          if (record.transfer === "uploaded") throw new HeldBackReport();
        }
        // Written before sent: if the answer is lost, the next drain asks before it posts again.
        current = await replace(record, {
          transfer: "uncertain",
          attempts: record.attempts + 1,
          receipt: null,
        });
        requireLease();
        ensure(await takeReply(current, ask(current, "post")), "unavailable");
      } catch (error) {
        requireLease();
        const reason = refusalOf(error);
        if (!reason) throw error;
        const isReported = error instanceof AlreadyReported;
        await replace(current, {
          transfer: "blocked",
          blockedReason: reason,
          ...(isReported && { alreadyReported: true }),
        });
      }
    }

    let processed = 0;
    let heldBack: HeldBackReport | undefined;
    /** A report that has to wait isn't counted. Otherwise a few such reports would fill every drain. */
    async function settleOrHold(record: FieldQueueRecord, asked?: Promise<unknown>): Promise<void> {
      try {
        await settle(record, asked);
        processed += 1;
      } catch (failure) {
        if (!(failure instanceof HeldBackReport)) throw failure;
        heldBack ??= failure;
      }
    }

    const records = await rows.list(grant);
    requireLease();
    const sent: [FieldQueueRecord, result: Promise<unknown>][] = [];
    /** Reports that the server has lost come first in each drain, and must not take the places of the others. */
    let lost = 0;
    function countLost(reply: unknown) {
      if (isRecord(reply) && reply["status"] === "not_found") lost += 1;
    }
    for (const record of inTurn(records)) {
      if (processed + sent.length - Math.min(lost, MOST_LOST) === limit) break;
      if (!isIncluded(record) || !(await isSupported(record))) continue;
      requireLease();
      if (record.transfer === "uploaded") {
        // Uploaded reports come last, and don't depend on each other: three are asked about side by side, which
        // a slow line answers in the time of one. If more were, a thin line would answer none in time.
        await sent.at(-SIDE_BY_SIDE)?.[1].catch(() => {});
        requireLease();
        const result = ask(record, "result");
        // A failure is handled below, in the report's turn. Until then it must not count as unhandled.
        result.then(countLost, () => {});
        sent.push([record, result]);
        continue;
      }
      await settleOrHold(record);
    }
    for (const [record, result] of sent) await settleOrHold(record, result);
    if (heldBack) throw heldBack;
    return processed;
  }

  /** A record of a later version of the app is left for that version. */
  async function isSupported(record: FieldQueueRecord): Promise<boolean> {
    try {
      await validateQueue(record, grant, digest);
      return true;
    } catch (error) {
      if (error instanceof FieldError && error.reason === "unsupported") return false;
      throw error;
    }
  }

  return {
    async sync(limit = USUAL_LIMIT) {
      if (disposed || flight.busy()) return { processed: 0, busy: flight.busy() };
      ensure(isWhole(limit, 1) && limit <= GREATEST_LIMIT);
      const processed = await flight.run(() => drain(limit));
      return { processed: processed ?? 0, busy: false };
    },
    dispose() {
      disposed = true;
    },
  };
}

/**
 * Reports with the lowest version come first. Each drain raises the version of those that it handles, so the
 * next one begins with those that it didn't reach.
 */
function inTurn(records: readonly FieldQueueRecord[]): FieldQueueRecord[] {
  return records
    .filter((record) => record.transfer !== "blocked")
    .sort((a, b) => turnOf(a) - turnOf(b) || a.version - b.version);
}

function turnOf({ transfer, attempts, receipt }: FieldQueueRecord): number {
  if (transfer === "uploaded" && receipt?.kind === "delivery" && receipt.review === "needs_review") {
    return AWAITED_TURN;
  }
  return transfer === "uncertain" && attempts >= STUCK.attempts ? STUCK.turn : TURN[transfer];
}

/** Why the server will never take this very request. Whatever else failed may go well another time. */
export function refusalOf(error: unknown): BlockedReason | undefined {
  if (!(error instanceof FieldError)) return undefined;
  const { reason } = error;
  return reason === "conflict" || reason === "invalid" || reason === "unsupported" ? reason : undefined;
}
