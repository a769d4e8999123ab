import { isLikeTrip } from "../../../field-protocol/download";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { tripNo } from "../../../ui/kit/trip-words";
import type { DispatchView } from "../dispatch/dispatch-view";
import type { Deliverers } from "../drivers-reports/changed-reports";

export interface NextStep {
  words: string;
  /** Where in dispatch the office goes on. */
  place?: DispatchView;
}

/** What the office does so that the delivery or the money can still be approved. `rows` are all drivers' reports. */
export function nextStep(
  row: FieldInboxRow,
  deliverers: Deliverers,
  driver: string,
  rows: readonly FieldInboxRow[],
): NextStep | undefined {
  const step = wayOn(row, deliverers, driver);
  const again = step && rows.find((later) => isPerhapsAgain(later, row));
  if (!again) return step;
  // Whoever had it reported again may be a colleague. Once more, it would be billed or handed in twice.
  const [what, same] = row.claim.kind === "delivery" ? ["", "load"] : ["the same amount on ", "money"];
  return {
    ...step,
    words: `${driver} has reported ${what}trip ${tripNo(again.download.tripId)} since. If it's the same ${same}, mark this as seen to.`,
  };
}

/** Whether a later report of the same driver may be of the same load, planned again, or of the same money. */
function isPerhapsAgain(later: FieldInboxRow, { claim, download, authorId }: FieldInboxRow): boolean {
  const isLater =
    later.authorId === authorId &&
    later.receipt.review !== "assignment_changed" &&
    later.claim.capturedAt > claim.capturedAt;
  if (!isLater || later.claim.kind !== claim.kind) return false;
  if (claim.kind === "delivery" || later.claim.kind === "delivery")
    return isLikeTrip(later.download, download);
  return (
    later.download.customerId === download.customerId &&
    Number(later.claim.payload.amountPesos) === Number(claim.payload.amountPesos)
  );
}

function wayOn(
  { claim, download, tripSince, authorId }: FieldInboxRow,
  deliverers: Deliverers,
  driver: string,
): NextStep | undefined {
  const { tripId, customerName } = download;
  if (!tripSince) return undefined;
  if (claim.kind !== "delivery") {
    const trip = tripSince === "assigned-anew" ? "this trip" : `another trip of ${customerName}`;
    // Another driver's report would say that the money is in that driver's hands.
    return { words: `Have ${driver} report this money again, from ${trip}.` };
  }
  if (tripSince === "assigned-anew") return { words: `Have ${driver} report it again.` };
  const planAgain = { kind: "new-trip", like: tripId } as const;
  if (tripSince === "cancelled") {
    return {
      words: `If ${driver} drove it: plan it again for them, and tell them to report it, not to drive.`,
      place: planAgain,
    };
  }
  const deliverer = deliverers.get(tripId);
  if (deliverer !== undefined && deliverer !== authorId) {
    return {
      words: `The other Driver has reported it, too. If both drove: plan a second trip for ${driver} to report.`,
      place: planAgain,
    };
  }
  return {
    words: `If ${driver} drove it: assign it to them again, and tell them to report it, not to drive.`,
    place: { kind: "trip", id: tripId },
  };
}

/** What the office does for a payment that the company's book refuses. */
export const reportAnew = (driver: string): NextStep => ({
  words: `If it isn't entered yet: have ${driver} report it again, with another reference.`,
});

/** The list of trips reminds the office of a trip that was planned again. Nothing else reminds it of money. */
export const seenToQuestion = ({ claim }: FieldInboxRow): string =>
  claim.kind === "delivery"
    ? "Is it planned or reported again, or wasn't it driven?"
    : "Was this money reported again, or was there none?";
