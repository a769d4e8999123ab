import type { FieldInboxRow, TripSince } from "../../../field-protocol/intake";
import { formatPesos, type CostCategory } from "../../../money-book/money";
import type { Tone } from "../../../ui/kit/tone";
import { claimKind, decisionWord, expenseCategory, outcomeWord } from "../../../ui/kit/trip-words";

/** What the company's book says of the money that drivers reported. */
export interface MoneyDecisions {
  /** False while they are being read anew: nothing is decided meanwhile. */
  readonly isCurrent: boolean;
  /** The last reading failed. */
  readonly hasFailed: boolean;
  /** Undefined before anything was read. */
  readonly statusById: ReadonlyMap<string, string> | undefined;
}

export interface RowStatus {
  readonly tone: Tone;
  readonly word: string;
  readonly line: string;
}

/** How many approved reports the list shows before it is asked for the rest. */
export const APPROVED_ROWS_SHOWN = 10;

/** Reported money that the office has to decide on. */
export function isUndecided(row: FieldInboxRow, decisions: MoneyDecisions): boolean {
  const { claim, receipt, tripSince } = row;
  const isOpen = claim.kind !== "delivery" && receipt.review === "needs_review" && !tripSince;
  return isOpen && decisionOn(decisions, claim.sourceId) === undefined;
}

/**
 * A report of an earlier assignment: the server takes no decision on it any more. Money that was decided before
 * stays decided.
 */
export function isOfEarlierAssignment(row: FieldInboxRow, decisions: MoneyDecisions): boolean {
  const { claim, receipt, tripSince } = row;
  if (receipt.review !== "needs_review") return receipt.review === "assignment_changed";
  return (
    tripSince !== undefined &&
    decisions.statusById !== undefined &&
    decisionOn(decisions, claim.sourceId) === undefined
  );
}

/** Undefined while a decision is waited for. */
function decisionOn(decisions: MoneyDecisions, sourceId: string): string | undefined {
  const status = decisions.statusById?.get(sourceId);
  return status === "pending" ? undefined : status;
}

/** What happened to the trip, and what is left to do. */
const SINCE: Readonly<Record<TripSince, string>> = {
  cancelled: "The trip was cancelled after this report. The report can't be approved any more.",
  unassigned:
    "The trip was taken back from the Driver after this report. The report can't be approved any more.",
  "given-to-another":
    "The trip went to another Driver after this report. It can only be reported again from the current assignment.",
  "assigned-anew":
    "The trip was assigned anew after this report. The Driver has to report it again from the current assignment, if that wasn't done yet.",
};

export function reviewRowStatus(row: FieldInboxRow, decisions: MoneyDecisions): RowStatus {
  const { claim, receipt, tripSince } = row;
  if (receipt.review === "approved") return { tone: "ok", word: "Approved", line: "Office approved" };
  if (isOfEarlierAssignment(row, decisions)) {
    const line = tripSince
      ? SINCE[tripSince]
      : "The trip changed after this report. Check it; nothing to approve.";
    return { tone: "info", word: "Trip changed", line };
  }
  if (claim.kind !== "delivery") {
    const decision = decisionOn(decisions, claim.sourceId);
    if (decision !== undefined) {
      const word = decisionWord(decision);
      return { tone: decision === "approved" ? "ok" : "due", word, line: `Money decision: ${word}` };
    }
    if (!decisions.statusById) {
      return { tone: "wait", word: "For review", line: "Money decision not checked yet" };
    }
  }
  return { tone: "wait", word: "For review", line: "Needs review" };
}

export interface ListedRow {
  readonly row: FieldInboxRow;
  readonly status: RowStatus;
}

/**
 * What waits for the office comes first, or what answers an earlier assignment, for who came for that. Of the
 * approved reports only the newest are listed at first.
 */
export function listedRows(
  rows: readonly FieldInboxRow[],
  decisions: MoneyDecisions,
  showsAllApproved: boolean,
  startsWithEarlier = false,
): { listed: readonly ListedRow[]; heldBack: number } {
  const isApproved = ({ receipt }: FieldInboxRow) => receipt.review === "approved";
  const heldBack = showsAllApproved ? 0 : Math.max(0, rows.filter(isApproved).length - APPROVED_ROWS_SHOWN);
  let approvedSoFar = 0;
  const listed = rows
    .filter((row) => !isApproved(row) || ++approvedSoFar > heldBack)
    .map((row) => ({ row, status: reviewRowStatus(row, decisions) }));
  const rankOf = ({ row, status }: ListedRow) => {
    if (startsWithEarlier && isOfEarlierAssignment(row, decisions)) return 0;
    return status.tone === "wait" ? 1 : 2;
  };
  return { listed: listed.sort((a, b) => rankOf(a) - rankOf(b)), heldBack };
}

/** What the report is, such as "Fuel" or "Delivery". */
export function claimTitle({ claim }: FieldInboxRow): string {
  const words: Readonly<Partial<Record<CostCategory, string>>> = expenseCategory;
  const category = claim.kind === "expense" ? words[claim.payload.category] : undefined;
  return category ?? claimKind[claim.kind];
}

/** What came of a delivery, and who took it. */
export function deliveryLine({ outcome, receiver }: { outcome: string; receiver: string }): string {
  const receivedBy = receiver === "" ? "No receiver named" : `Received by ${receiver}`;
  return `${outcomeWord(outcome)} · ${receivedBy}`;
}

/** An amount as the driver entered it, written as all others are. */
export function reportedPesos(amount: string): string {
  const centavos = Math.round(Number(amount) * 100);
  return Number.isSafeInteger(centavos) ? formatPesos(centavos) : `₱${amount}`;
}
