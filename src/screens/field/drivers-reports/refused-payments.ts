import type { FieldInboxRow } from "../../../field-protocol/intake";
import { hasNewReference } from "../../../field-protocol/reported-again";
import { REFERENCE_USED } from "../../../money-book/receipts/references";

/** What has become of reported money, by the ids of the reports. */
type Statuses = ReadonlyMap<string, string>;

/** The status of a payment that the book refuses, once nothing is left to do for it. */
export const SEEN_TO = "seen_to";

/** Gives this status to payments that the book refuses for good, once they were reported again or seen to. */
export function withSeenTo(statuses: Statuses, rows: readonly FieldInboxRow[]): Statuses {
  const refused = rows.filter(({ claim }) => statuses.get(claim.sourceId) === REFERENCE_USED);
  if (refused.length === 0) return statuses;
  const next = new Map(statuses);
  for (const row of refused) {
    const later = rows.slice(rows.indexOf(row) + 1);
    if (row.seenToAt !== undefined || later.some((other) => hasNewReference(row, other)))
      next.set(row.claim.sourceId, SEEN_TO);
  }
  return next;
}
