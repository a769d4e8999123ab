/*
 * Checks what the office's list of reports says of each report, how it orders them and which it
 * holds back. The helpers build inbox rows and the decisions of the book separately, since a
 * status follows from both together. A row and its decision meet only through the report's id, so
 * the number given to a claim has to match the one in "report-2" or "report-3".
 */
import { expect, test } from "vitest";
import { downloaded } from "../../../../test-support/phone/field-phone";
import {
  collectionClaim,
  deliveryClaim,
  expenseClaim,
  receiptOf,
  sealed,
} from "../../../../test-support/records/field";
import type { TripSince } from "../../../field-protocol/changed-reports";
import type { FieldClaim } from "../../../field-protocol/claim";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { ReviewState } from "../../../field-protocol/receipt";
import {
  isOfEarlierAssignment,
  isUndecided,
  listedRows,
  reportedPesos,
  reviewRowStatus,
  type MoneyDecisions,
} from "./review-rows";

const download = downloaded(1);

/**
 * The review state is written over that of the receipt, so one claim can stand for a report at any
 * stage.
 */
function row(claim: FieldClaim, review: ReviewState = "needs_review"): FieldInboxRow {
  const wire = sealed(claim);
  const receipt = { ...receiptOf(wire), review };
  return { wire, claim, receipt, authorId: download.userId, download, currentWorkDate: null };
}
/**
 * Here the trip changed after the report came, so the receipt keeps its own review state. A trip
 * that changed before is told by the review state "assignment_changed" instead.
 */
const since = (report: FieldInboxRow, tripSince: TripSince): FieldInboxRow => ({ ...report, tripSince });
/**
 * Called without statuses, it means that the book was read and holds nothing on these reports,
 * which is not the same as UNREAD.
 */
const decided = (...statuses: readonly [string, string][]): MoneyDecisions => ({
  isCurrent: true,
  hasFailed: false,
  statusById: new Map(statuses),
});
/**
 * With no map at all, an expense says "Money decision not checked yet" rather than "Needs review".
 */
const UNREAD: MoneyDecisions = { isCurrent: false, hasFailed: false, statusById: undefined };

const delivery = deliveryClaim(download, 1);
const expense = expenseClaim(download, 2);
test.each<[string, FieldInboxRow, MoneyDecisions, [string, string, string]]>([
  ["an approved delivery", row(delivery, "approved"), UNREAD, ["ok", "Approved", "Office approved"]],
  [
    "money of a trip that changed, whatever was decided",
    row(expense, "assignment_changed"),
    decided(["report-2", "approved"]),
    ["info", "Trip changed", "The trip changed before this report came. Check it; nothing to approve."],
  ],
  [
    "an expense whose trip was cancelled since",
    since(row(expense), "cancelled"),
    decided(["report-2", "pending"]),
    ["info", "Trip changed", "The trip changed after this report. Now it is cancelled."],
  ],
  [
    "a delivery that came after its trip was assigned anew",
    since(row(delivery, "assignment_changed"), "assigned-anew"),
    UNREAD,
    ["info", "Trip changed", "The trip changed before this report came. Now the same Driver has it again."],
  ],
  [
    "an expense that was approved before its trip was cancelled",
    since(row(expense), "cancelled"),
    decided(["report-2", "approved"]),
    ["ok", "Approved", "Money decision: Approved"],
  ],
  ["a delivery", row(delivery), UNREAD, ["wait", "For review", "Needs review"]],
  [
    "an expense before decisions are read",
    row(expense),
    UNREAD,
    ["wait", "For review", "Money decision not checked yet"],
  ],
  ["an expense that nobody opened", row(expense), decided(), ["wait", "For review", "Needs review"]],
  ["an open expense", row(expense), decided(["report-2", "pending"]), ["wait", "For review", "Needs review"]],
  [
    "a rejected expense",
    row(expense),
    decided(["report-2", "rejected"]),
    ["due", "Rejected", "Money decision: Rejected"],
  ],
  [
    "an approved collection",
    row(collectionClaim(download, 3)),
    decided(["report-3", "approved"]),
    ["ok", "Approved", "Money decision: Approved"],
  ],
])("the list says how far the office has come with %s", (_, report, decisions, [tone, word, line]) => {
  expect(reviewRowStatus(report, decisions, new Map())).toEqual({ tone, word, line });
});

test("what waits comes first, and of the approved reports only the newest are listed", () => {
  // Reports 4, 9 and 14 wait, which leaves 12 approved ones. With 10 shown at first, 12 - 10 = 2
  // are held back: 0 and 1, as the rows run from oldest to newest.
  const reports = Array.from({ length: 15 }, (_, n) =>
    row(deliveryClaim(download, n), n % 5 === 4 ? "needs_review" : "approved"),
  );
  const idsOf = (showsAll: boolean) =>
    listedRows(reports, UNREAD, showsAll).listed.map((listed) =>
      listed.row.claim.sourceId.slice("report-".length),
    );
  expect(listedRows(reports, UNREAD, false).heldBack).toBe(2);
  expect(idsOf(false).join(" ")).toBe("4 9 14 2 3 5 6 7 8 10 11 12 13");
  expect(idsOf(true).join(" ")).toBe("4 9 14 0 1 2 3 5 6 7 8 10 11 12 13");
});

test("reports of an earlier assignment are nothing to decide, and come first for who asks for them", () => {
  const claims = [2, 3, 4, 5].map((n) => expenseClaim(download, n));
  // Mapping an array loses its length for the type checker, so the cast says that there are four
  // rows.
  const [waiting, decidedBefore, overtaken, late] = claims.map((claim) => row(claim)) as [
    FieldInboxRow,
    FieldInboxRow,
    FieldInboxRow,
    FieldInboxRow,
  ];
  const reports = [
    waiting,
    since(decidedBefore, "cancelled"),
    since(overtaken, "given-to-another"),
    { ...late, receipt: { ...late.receipt, review: "assignment_changed" } } as const,
  ];
  const decisions = decided(["report-3", "rejected"]);
  const idsOf = (rows: readonly FieldInboxRow[]) => rows.map(({ claim }) => claim.sourceId.at(-1)).join("");
  // Report 3 is rejected already, 4 lost its trip after it came and 5 before, so only 2 is left to
  // decide.
  expect(idsOf(reports.filter((report) => isUndecided(report, decisions)))).toBe("2");
  expect(idsOf(reports.filter((report) => isOfEarlierAssignment(report, decisions)))).toBe("45");
  const order = (startsWithEarlier: boolean) =>
    idsOf(listedRows(reports, decisions, false, startsWithEarlier).listed.map((listed) => listed.row));
  // Report 3 ranks as decided although its trip was cancelled, so it stands last both times. Only
  // the pair 4 and 5 moves around report 2, and keeps its own order.
  expect([order(false), order(true)]).toEqual(["2453", "4523"]);
});

// In floating point 0.29 * 100 falls just short of 29, so the centavos must be rounded, not cut
// off. The last amount exceeds the safe integers once it is in centavos, and is shown as it was
// entered, without separators.
test.each([
  ["1234.5", "₱1,234.50"],
  ["0.29", "₱0.29"],
  ["99999999999999.99", "₱99999999999999.99"],
])("an amount that was entered as %s is shown as %s", (entered, shown) => {
  expect(reportedPesos(entered)).toBe(shown);
});
