import type { FieldClaim } from "../../../field-protocol/claim";
import { isLikeTrip, type FieldDownload } from "../../../field-protocol/download";
import type { DriverFinancialOutcomes, FinancialOutcome } from "../../../field-protocol/outcomes";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import { receiptReferenceKey } from "../../../money-book/receipts/references";
import type { Tone } from "../../../ui/kit/tone";

/** How a saved report stands, in one line. `money` is the office's answer to this very report. */
export function queueLabel(record: FieldQueueRecord, money?: FinancialOutcome): string {
  const { transfer, blockedReason, alreadyReported, receipt } = record;
  if (transfer === "blocked") {
    return blockedReason === "unsupported"
      ? "Blocked · Unsupported version · Original kept"
      : `Needs attention · ${alreadyReported ? "already reported" : (blockedReason ?? "Blocked")} · Original kept`;
  }
  if (transfer === "saved") return "Saved on phone · Not uploaded";
  if (transfer === "uncertain" || !receipt) return "Upload uncertain · Original result check required";
  if (money && isAnswerTo(record, money)) return "Uploaded";
  if (receipt.review === "assignment_changed")
    return "Uploaded · Assignment changed · Needs Office attention";
  if (receipt.kind !== "delivery") return "Uploaded · Financial review not checked";
  return receipt.review === "approved" ? "Uploaded · Office approved" : "Uploaded · Needs review";
}

export function queueStamp({ transfer, receipt }: FieldQueueRecord): { tone: Tone; word: string } {
  if (transfer !== "uploaded") return STAMPS[transfer];
  return receipt?.review === "approved" ? { tone: "ok", word: "Approved" } : { tone: "info", word: "Sent" };
}

const STAMPS = {
  blocked: { tone: "due", word: "Needs attention" },
  saved: { tone: "wait", word: "On phone" },
  uncertain: { tone: "due", word: "Check" },
} as const;

/** How the office decided on the money in a report that has arrived. */
export function moneyOf(
  record: FieldQueueRecord,
  outcomes: DriverFinancialOutcomes | null,
): FinancialOutcome | undefined {
  return outcomes?.rows.find((row) => isAnswerTo(record, row));
}

function isAnswerTo({ wire, receipt }: FieldQueueRecord, { sha256, requestId, sourceId }: FinancialOutcome) {
  return sha256 === wire.sha256 && requestId === receipt?.requestId && sourceId === receipt.sourceId;
}

/** The report itself, unless it is of a version that this app can't read. */
export const claimOf = ({ wire, blockedReason }: FieldQueueRecord): FieldClaim | undefined =>
  blockedReason === "unsupported" ? undefined : (JSON.parse(wire.bytes) as FieldClaim);

/**
 * Whether an earlier payment was reported with this reference. The company's book takes no reference twice, not
 * even after a rejection. A report that never gets into the book uses up none.
 */
export function isReferenceUsed(
  reference: string,
  queue: readonly FieldQueueRecord[],
  outcomes: DriverFinancialOutcomes | null,
): boolean {
  const key = receiptReferenceKey(reference);
  return queue.some(
    (record) =>
      referenceOf(record) === key &&
      record.transfer !== "blocked" &&
      record.receipt?.review !== "assignment_changed" &&
      moneyOf(record, outcomes)?.status !== "assignment_changed",
  );
}

/** The references of the payments in the company's book. Another payment with one of them would wait there for good. */
export const bookedReferences = (
  queue: readonly FieldQueueRecord[],
  outcomes: DriverFinancialOutcomes | null,
): ReadonlySet<string> =>
  new Set(queue.filter((record) => moneyOf(record, outcomes)?.bookId).map(referenceOf));

/** The reference of a reported payment; empty for other reports. No payment has an empty one. */
export function referenceOf(record: FieldQueueRecord): string {
  const report = claimOf(record);
  return report?.kind === "collection" ? receiptReferenceKey(report.payload.reference) : "";
}

/**
 * Tells which downloads the driver no longer has: the last reading didn't list them, or the company refused a
 * report because its trip had changed. Such a trip stays on the phone beside its reports.
 */
export function changedAssignments(
  known: FieldControllerSnapshot["known"],
  isRefused: (download: FieldDownload) => boolean,
): (download: FieldDownload) => boolean {
  const listed = known && new Set(known.listed);
  return (download) => isRefused(download) || listed?.has(download.receiptId) === false;
}

/** Tells which trips had changed before a report about them came: that report can't be approved. */
export function refusedAssignments(
  queue: readonly FieldQueueRecord[],
  outcomes: DriverFinancialOutcomes | null,
): (download: FieldDownload) => boolean {
  const refused = new Set(
    queue
      .filter(
        (record) =>
          record.receipt?.review === "assignment_changed" ||
          moneyOf(record, outcomes)?.status === "assignment_changed",
      )
      .map(({ download }) => assignmentOf(download)),
  );
  return (download) => refused.has(assignmentOf(download));
}

/** The deliveries that the driver reported under an assignment that they no longer had, by the ids of the trips. */
export const vainDeliveries = (queue: readonly FieldQueueRecord[]): ReadonlyMap<string, FieldQueueRecord> =>
  new Map(queue.filter(isVainDelivery).map((record) => [record.download.tripId, record]));

/**
 * The deliveries that the driver reported in vain, and like which none was reported since. The office plans such a
 * load again, only to have it reported.
 */
export const unsettledDeliveries = (queue: readonly FieldQueueRecord[]): readonly FieldQueueRecord[] =>
  queue.filter(
    (record, place) =>
      isVainDelivery(record) && !queue.slice(place + 1).some((later) => isDeliveredAgain(later, record)),
  );

/** Whether a later report is of such a load. Only few come so far that they have to be read. */
const isDeliveredAgain = (later: FieldQueueRecord, { download }: FieldQueueRecord) =>
  later.transfer !== "blocked" &&
  !isVainDelivery(later) &&
  isLikeTrip(later.download, download) &&
  claimOf(later)?.kind === "delivery";

export const isVainDelivery = ({ receipt }: FieldQueueRecord): boolean =>
  receipt?.kind === "delivery" && receipt.review === "assignment_changed";

/** Whether the office has nothing left to do for a report that it can't approve. */
export const isSeenTo = ({ receipt }: FieldQueueRecord, outcomes: DriverFinancialOutcomes | null): boolean =>
  receipt !== null && outcomes?.seenTo?.includes(receipt.sourceId) === true;

const assignmentOf = ({ tripId, assignmentVersion }: FieldDownload) => `${tripId}/${assignmentVersion}`;

/**
 * Tells which trips' delivery was reported. It goes by the assignment, because every download of a trip has a
 * new receipt.
 */
export function reportedDeliveries(queue: readonly FieldQueueRecord[]): (download: FieldDownload) => boolean {
  const reported = new Set(
    queue
      .filter(
        (record) =>
          record.alreadyReported || (record.transfer !== "blocked" && claimOf(record)?.kind === "delivery"),
      )
      .map(({ download }) => assignmentOf(download)),
  );
  return (download) => reported.has(assignmentOf(download));
}
