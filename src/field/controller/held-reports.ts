import type { FieldWire } from "../../field-protocol/claim";
import { CompanyFull, type HeldBackReport } from "../../field-protocol/field-error";
import { isUnsent, type FieldQueueRecord } from "../../field-protocol/queue";
import { LateEvidence, RefusedEvidence } from "../../field-protocol/synchronizer";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/** On a line that keeps breaking, each try costs the driver's data, and gains nothing. */
const pauseAfter = (cause: HeldBackReport, times: number) =>
  cause instanceof LateEvidence ? Math.min(2 ** (times - 1), 16) * MINUTE_MS : HOUR_MS;

/**
 * The saved reports that were tried in vain while the others went on, and when the next try is due. Those of one
 * cause wait together, and one that gets through ends the wait of all. What is new gets a first try at once.
 */
export function createHeldReports(now: () => number) {
  const causes = new Map<FieldWire["sha256"], HeldBackReport>();
  const pauses = new Map<unknown, { times: number; since: number; lengthMs: number }>();

  function isPausing(cause: HeldBackReport | undefined): boolean {
    const pause = pauses.get(cause?.constructor);
    // A clock that was set back must not make it longer.
    return pause !== undefined && now() >= pause.since && now() < pause.since + pause.lengthMs;
  }

  return {
    /** How one that has arrived stands is asked all the same. */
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
    /** The next try of all is due now. */
    hurry: () => pauses.clear(),
    /** What holds back the first waiting report of this queue. */
    causeIn(queue: readonly FieldQueueRecord[]): HeldBackReport | undefined {
      const waiting = queue.find((record) => isUnsent(record) && causes.has(record.wire.sha256));
      return waiting && causes.get(waiting.wire.sha256);
    },
  };
}
