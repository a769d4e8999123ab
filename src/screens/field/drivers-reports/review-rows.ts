import type { FieldInboxRow } from "../../../field-protocol/intake";
import { formatPesos, type CostCategory } from "../../../money-book/money";
import { REFERENCE_USED } from "../../../money-book/receipts/references";
import type { Tone } from "../../../ui/kit/tone";
import { claimKind, decisionWord, expenseCategory, outcomeWord } from "../../../ui/kit/trip-words";
import { changedLine, deliverersOf, isSettled, type Deliverers } from "./changed-reports";
import { SEEN_TO } from "./refused-payments";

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

/** The reports of earlier assignments for which somebody still has to do something. */
export function changedReports(
  rows: readonly FieldInboxRow[],
  decisions: MoneyDecisions,
  deliverers = deliverersOf(rows),
): readonly FieldInboxRow[] {
  return rows.filter((row) => isOfEarlierAssignment(row, decisions) && !isSettled(row, deliverers));
}

/** The office's decision on reported money; undefined while the office has not decided. */
function decisionOn(decisions: MoneyDecisions, sourceId: string): string | undefined {
  const status = decisions.statusById?.get(sourceId);
  return status === "pending" || status === REFERENCE_USED ? undefined : status;
}

/** A payment that nobody can decide on, and that still has to be reported again. */
export const needsReference = (row: FieldInboxRow, decisions: MoneyDecisions): boolean =>
  isUndecided(row, decisions) && decisions.statusById?.get(row.claim.sourceId) === REFERENCE_USED;

export function reviewRowStatus(
  row: FieldInboxRow,
  decisions: MoneyDecisions,
  deliverers: Deliverers,
): RowStatus {
  const { claim, receipt } = row;
  if (receipt.review === "approved") return { tone: "ok", word: "Approved", line: "Office approved" };
  if (isOfEarlierAssignment(row, decisions)) {
    return { tone: "info", word: "Trip changed", line: changedLine(row, deliverers) };
  }
  if (claim.kind !== "delivery") {
    const decision = decisionOn(decisions, claim.sourceId);
    if (decision !== undefined) {
      const word = decisionWord(decision);
      if (decision === SEEN_TO) return { tone: "info", word, line: USED };
      return { tone: decision === "approved" ? "ok" : "due", word, line: `Money decision: ${word}` };
    }
    if (!decisions.statusById) {
      return { tone: "wait", word: "For review", line: "Money decision not checked yet" };
    }
  }
  if (needsReference(row, decisions)) return { tone: "wait", word: "Report again", line: USED };
  return { tone: "wait", word: "For review", line: "Needs review" };
}

const USED = "Its reference is used already";

export interface ListedRow {
  readonly row: FieldInboxRow;
  readonly status: RowStatus;
  /** Its trip has changed, and somebody still has to do something. */
  readonly isChanged: boolean;
}

/**
 * The reports that wait for the office come first, then those of earlier assignments, or the other way round if
 * the user came for these. Of the approved reports only the newest are listed at first.
 */
export function listedRows(
  rows: readonly FieldInboxRow[],
  decisions: MoneyDecisions,
  showsAllApproved: boolean,
  startsWithEarlier = false,
): { listed: readonly ListedRow[]; heldBack: number; deliverers: Deliverers } {
  const isApproved = ({ receipt }: FieldInboxRow) => receipt.review === "approved";
  const heldBack = showsAllApproved ? 0 : Math.max(0, rows.filter(isApproved).length - APPROVED_ROWS_SHOWN);
  let approvedSoFar = 0;
  const deliverers = deliverersOf(rows);
  const changed = new Set(changedReports(rows, decisions, deliverers));
  const listed = rows
    .filter((row) => !isApproved(row) || ++approvedSoFar > heldBack)
    .map((row) => ({
      row,
      status: reviewRowStatus(row, decisions, deliverers),
      isChanged: changed.has(row),
    }));
  const rankOf = ({ row, status, isChanged }: ListedRow) => {
    if (isChanged) return startsWithEarlier ? 0 : 2;
    if (status.tone === "wait") return 1;
    // A report that was seen to stands last: nobody needs it any more.
    return isOfEarlierAssignment(row, decisions) ? 4 : 3;
  };
  return { listed: listed.sort((a, b) => rankOf(a) - rankOf(b)), heldBack, deliverers };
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
