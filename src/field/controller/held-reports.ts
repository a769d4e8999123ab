import type { FieldWire } from "../../field-protocol/claim";
import { CompanyFull, type HeldBackReport } from "../../field-protocol/field-error";
import { isUnsent, type FieldQueueRecord } from "../../field-protocol/queue";
import { LateEvidence, RefusedEvidence } from "../../field-protocol/synchronizer";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/** When a line keeps breaking off a photo, each try costs the driver's data and gains nothing: the pause doubles. */
const pauseAfter = (cause: HeldBackReport, times: number) =>
  cause instanceof LateEvidence ? Math.min(2 ** (times - 1), 16) * MINUTE_MS : HOUR_MS;

/**
 * Remembers which reports failed for a reason of their own, and when they are tried again. Reports with the
 * same cause wait together, and the first that gets through ends the wait for all. A new report is tried at
 * once.
 */
export function createHeldReports(now: () => number) {
  const causes = new Map<FieldWire["sha256"], HeldBackReport>();
  const pauses = new Map<unknown, { times: number; since: number; lengthMs: number }>();

  function isPausing(cause: HeldBackReport | undefined): boolean {
    const pause = pauses.get(cause?.constructor);
    // If the clock was set back, the pause must not become longer.
    return pause !== undefined && now() >= pause.since && now() < pause.since + pause.lengthMs;
  }

  return {
    /** Sent reports are always due: their result is asked for. */
    isDue: (record: FieldQueueRecord) => !isUnsent(record) || !isPausing(causes.get(record.wire.sha256)),
    hold({ sha256 }: FieldWire, cause: HeldBackReport) {
      causes.set(sha256, cause);
      // Reports that fail one after the other count as one failure: their pause doubles once.
      if (isPausing(cause)) return;
      const times = (pauses.get(cause.constructor)?.times ?? 0) + 1;
      pauses.set(cause.constructor, { times, since: now(), lengthMs: pauseAfter(cause, times) });
    },
    arrived(hadPhotos: boolean) {
      pauses.delete(CompanyFull);
      if (!hadPhotos) return;
      pauses.delete(LateEvidence);
      pauses.delete(RefusedEvidence);
    },
    /** Lets all reports be tried again now. */
    hurry: () => pauses.clear(),
    /** Why the first waiting report of this queue is held back. */
    causeIn(queue: readonly FieldQueueRecord[]): HeldBackReport | undefined {
      const waiting = queue.find((record) => isUnsent(record) && causes.has(record.wire.sha256));
      return waiting && causes.get(waiting.wire.sha256);
    },
  };
}
