import type { FieldInboxRow } from "../../../field-protocol/intake";
import { receiptReferenceKey, REFERENCE_USED } from "../../../money-book/receipts/references";

/** What has become of reported money, by the ids of the reports. */
type Statuses = ReadonlyMap<string, string>;

/** How a payment stands that the book refuses, once nothing is left to do for it. */
export const SEEN_TO = "seen_to";

/** Payments that the book refuses for good wait for the office until they were reported again, or seen to. */
export function withSeenTo(statuses: Statuses, rows: readonly FieldInboxRow[]): Statuses {
  const refused = rows.filter(({ claim }) => statuses.get(claim.sourceId) === REFERENCE_USED);
  if (refused.length === 0) return statuses;
  const next = new Map(statuses);
  for (const row of refused) {
    const isReportedAgain = rows.slice(rows.indexOf(row) + 1).some((later) => isSamePayment(row, later));
    if (row.seenToAt !== undefined || isReportedAgain) next.set(row.claim.sourceId, SEEN_TO);
  }
  return next;
}

/** Whoever reports a payment again changes its reference alone. */
function isSamePayment(row: FieldInboxRow, later: FieldInboxRow): boolean {
  const { claim } = row;
  if (claim.kind !== "collection" || later.claim.kind !== "collection") return false;
  const { amountPesos, receivedDate, reference } = later.claim.payload;
  return (
    later.authorId === row.authorId &&
    later.download.customerId === row.download.customerId &&
    receivedDate === claim.payload.receivedDate &&
    Number(amountPesos) === Number(claim.payload.amountPesos) &&
    receiptReferenceKey(reference) !== receiptReferenceKey(claim.payload.reference)
  );
}
