import type { TripSince } from "../../../field-protocol/changed-reports";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { manilaTime } from "../../../ui/kit/manila-time";

/** Who has reported the delivery of each trip as it is assigned now, by the ids of the trips. */
export type Deliverers = ReadonlyMap<string, string>;

export const deliverersOf = (rows: readonly FieldInboxRow[]): Deliverers =>
  new Map(
    rows
      .filter(({ claim, receipt }) => claim.kind === "delivery" && receipt.review !== "assignment_changed")
      .map(({ download, authorId }) => [download.tripId, authorId]),
  );

/**
 * Whether nothing is left to do for a report whose trip has changed. For money, only the office can say so: two
 * reports of the same amount may well be of two payments.
 */
export const isSettled = (row: FieldInboxRow, deliverers: Deliverers): boolean =>
  row.seenToAt !== undefined || isReportedAgain(row, deliverers);

const isReportedAgain = ({ claim, download, authorId }: FieldInboxRow, deliverers: Deliverers) =>
  claim.kind === "delivery" && deliverers.get(download.tripId) === authorId;

const NOW: Readonly<Record<TripSince, string>> = {
  cancelled: "Now it is cancelled.",
  unassigned: "Now it has no Driver.",
  "given-to-another": "Now another Driver has it.",
  "assigned-anew": "Now the same Driver has it again.",
};

/** What has become of the trip, and whether that was before its report came. */
export function changedLine(row: FieldInboxRow, deliverers: Deliverers): string {
  const { receipt, tripSince, seenToAt } = row;
  if (seenToAt !== undefined) return `Seen to · ${manilaTime(seenToAt)}`;
  if (isReportedAgain(row, deliverers)) return "Reported again since.";
  const order =
    receipt.review === "assignment_changed"
      ? "The trip changed before this report came."
      : "The trip changed after this report.";
  return `${order} ${tripSince ? NOW[tripSince] : "Check it; nothing to approve."}`;
}
