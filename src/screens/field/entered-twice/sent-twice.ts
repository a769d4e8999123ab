import { createContext } from "react";
import { groupedBy } from "../../../basics/grouped";
import { bookIdOf } from "../../../field-protocol/admission";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { manilaHour } from "../../../ui/kit/manila-time";
import { tripNo } from "../../../ui/kit/trip-words";
import {
  isOfEarlierAssignment,
  needsReference,
  isUndecided,
  type MoneyDecisions,
} from "../drivers-reports/review-rows";

/** A warning for each report that may be another one sent again, by the id that the company's book knows it by. */
export type SentTwice = ReadonlyMap<string, string>;

/** The warnings, for the screens on which the office decides on money. */
export const SentTwiceContext = createContext<SentTwice>(new Map());

/**
 * A driver who sees no trace of a report sends it again, often from another trip or as another kind of expense. The
 * same sum on the same day can also be meant, such as a toll on the way there and back: only the office can ask.
 */
export function sentTwice(rows: readonly FieldInboxRow[], decisions: MoneyDecisions): SentTwice {
  const warnings = new Map<string, string>();
  const counting = rows.filter((row) => mayCount(row, decisions));
  for (const alike of groupedBy(counting, likeness).values()) {
    for (const row of alike.filter((one) => isUndecided(one, decisions))) {
      const others = alike.filter((next) => next !== row);
      const approved = others.find((next) => !isUndecided(next, decisions));
      const other = approved ?? others[0];
      if (!other) continue;
      const { claim, download } = other;
      warnings.set(
        bookIdOf(row.wire.sha256),
        `Sent twice? Trip ${tripNo(download.tripId)}, ${manilaHour(claim.capturedAt)}, has the same sum and day${approved ? ", and is approved" : ""}.`,
      );
    }
  }
  return warnings;
}

/** Whether the money of this report was approved, or still can be. If not, only the other report is paid. */
function mayCount(row: FieldInboxRow, decisions: MoneyDecisions): boolean {
  if (row.claim.kind === "delivery" || isOfEarlierAssignment(row, decisions)) return false;
  if (needsReference(row, decisions)) return false;
  return isUndecided(row, decisions) || decisions.statusById?.get(row.claim.sourceId) === "approved";
}

function likeness({ authorId, claim }: FieldInboxRow): string {
  if (claim.kind === "delivery") return "";
  const day = claim.kind === "expense" ? claim.payload.incurredDate : claim.payload.receivedDate;
  return [authorId, claim.kind, day, Number(claim.payload.amountPesos)].join();
}
