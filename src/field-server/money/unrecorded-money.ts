import { groupedBy } from "../../basics/grouped";
import { bookIdOf, currentFinancialTrip } from "../../field-protocol/admission";
import { seenToTimes } from "../../field-protocol/changed-reports";
import type { FieldClaim } from "../../field-protocol/claim";
import { hasNewAssignment, hasNewReference } from "../../field-protocol/reported-again";
import type { FieldClaimRow, FieldState } from "../../field-protocol/state";
import type {
  UncountedCash,
  UnrecordedExpense,
  UnrecordedMoney,
} from "../../money-book/messages/unrecorded-money";
import type { ExpenseRecord } from "../../money-book/model/records";
import { parsePesos, sumCentavos, type Centavos } from "../../money-book/money";
import type { DriverFollowUp } from "../../money-book/views/follow-up";
import type { FieldMoneyPort } from "../ports";
import { isReferenceUsed } from "./refused-payments";

/** Approved expenses that nobody has recorded as paid, for each driver who has any. */
export async function readUnrecordedMoney(
  state: FieldState,
  money: FieldMoneyPort,
  drivers: readonly Pick<DriverFollowUp, "id" | "cash">[],
): Promise<readonly UnrecordedMoney[]> {
  const cashById = new Map(drivers.map(({ id, cash }) => [id, cash]));
  const reports = await openReports(state, money, ({ kind }, driverId) => {
    const cash = cashById.get(driverId);
    return cash !== undefined && (kind === "expense" || cash < 0);
  });
  const told = reports.filter(({ sum }) => TOLD.includes(sum));
  return [...groupedBy(told, ({ driverId }) => driverId)].map(([driverId, own]) => {
    const firstOf = (wanted: Sum) =>
      own.find(({ sum, isCurrent }) => sum === wanted && isCurrent)?.expense ?? null;
    return {
      driverId,
      spent: totalOf(own, "spent"),
      toRecord: firstOf("spent"),
      toRepay: firstOf("owed"),
      collected: totalOf(own, "reportedCollected"),
    };
  });
}

const TOLD: readonly Sum[] = ["spent", "owed", "reportedCollected"];

export async function readUncountedCash(
  state: FieldState,
  money: FieldMoneyPort,
  driverId: string,
): Promise<UncountedCash> {
  const reports = await openReports(state, money, (_claim, by) => by === driverId);
  return {
    spent: totalOf(reports, "spent"),
    reportedSpent: totalOf(reports, "reportedSpent"),
    reportedCollected: totalOf(reports, "reportedCollected"),
  };
}

/**
 * Whether a trip has money that the office can approve or record now, but not after the trip goes to another
 * driver.
 */
export async function hasOpenMoney(
  state: FieldState,
  money: FieldMoneyPort,
  tripId: string,
): Promise<boolean> {
  const downloads = new Set(
    state.downloads.filter((download) => download.tripId === tripId).map(({ receiptId }) => receiptId),
  );
  const reports = await openReports(state, money, ({ downloadId }) => downloads.has(downloadId));
  return reports.some(({ isCurrent }) => isCurrent);
}

/** The sum that a report's money counts in, until it is recorded. */
type Sum = keyof UncountedCash | "owed" | "undecided";

interface OpenReport {
  driverId: string;
  sum: Sum;
  amount: Centavos;
  /** False for a report of an earlier assignment: nobody can decide on it any more, or record its money. */
  isCurrent: boolean;
  /** Set once the expense is approved. */
  expense: UnrecordedExpense | null;
}

const totalOf = (reports: readonly OpenReport[], wanted: Sum): Centavos =>
  sumCentavos(reports.filter(({ sum }) => sum === wanted).map(({ amount }) => amount));

async function openReports(
  state: FieldState,
  money: FieldMoneyPort,
  isAsked: (claim: FieldClaim, driverId: string) => boolean,
): Promise<readonly OpenReport[]> {
  const reports = state.claims.flatMap((row) => {
    const { claim, authorId } = row;
    if (claim.kind === "delivery" || !isAsked(claim, authorId)) return [];
    return { row, claim, id: bookIdOf(row.wire.sha256), amount: parsePesos(claim.payload.amountPesos) };
  });
  // Most expenses of the past are settled. Two short rows tell that of each, so that its large record stays unread.
  const settled = await money.state((reads) => {
    for (const { claim, id } of reports) {
      if (claim.kind !== "expense") continue;
      reads.key("cash-expense-paid", id);
      reads.entity("reimbursed", id);
    }
  });
  const open = reports.filter(
    ({ claim, id, amount }) =>
      claim.kind === "collection" ||
      (!settled.key("cash-expense-paid", id) && (settled.entity("reimbursed", id) ?? 0) < amount),
  );
  const book = await money.state((reads) => {
    for (const { row, claim, id } of open) {
      reads.entity(claim.kind, id);
      reads.key("opening-of", `driver/${row.authorId}`);
      if (claim.kind === "collection") isReferenceUsed(reads, claim.payload.reference);
    }
  });
  const downloads = new Map(state.downloads.map((download) => [download.receiptId, download]));
  const seenTo = seenToTimes(state);
  const reportOf = (row: FieldClaimRow) => ({ ...row, download: downloads.get(row.claim.downloadId)! });

  /** Whether the report needs nothing more, though nobody could decide on it. */
  function isDealtWith(row: FieldClaimRow, isReportedAgain: typeof hasNewAssignment): boolean {
    if (seenTo.has(row.claim.sourceId)) return true;
    const report = reportOf(row);
    const later = state.claims.slice(state.claims.indexOf(row) + 1);
    return later.some((other) => other.authorId === row.authorId && isReportedAgain(report, reportOf(other)));
  }

  return open.flatMap(({ row, claim, id, amount }) => {
    const record = book.entity(claim.kind, id);
    const hasOpening = book.key("opening-of", `driver/${row.authorId}`) !== null;
    const countedOn = hasOpening ? book.head().cutover!.date : "";
    const sum = sumOf(claim, record?.status ?? "pending", countedOn);
    if (!sum) return [];
    const expense = record && "description" in record && record.status === "approved" ? told(record) : null;
    const isCurrent = currentFinancialTrip(state, { row, download: reportOf(row).download }) !== undefined;
    // Money that nobody can decide on is in the driver's cash all the same, until another report tells of it.
    if (!isCurrent && !expense && isDealtWith(row, hasNewAssignment)) return [];
    const isRefused =
      !record && claim.kind === "collection" && isReferenceUsed(book, claim.payload.reference);
    if (isRefused && isDealtWith(row, hasNewReference)) return [];
    return { driverId: row.authorId, sum, amount, isCurrent, expense };
  });
}

/** `countedOn` is the day of the driver's opening balance; empty without one. */
function sumOf(
  { kind, payload }: MoneyClaim,
  status: ExpenseRecord["status"],
  countedOn: string,
): Sum | null {
  if (status === "rejected") return null;
  if (kind === "collection") {
    if (status === "approved") return null;
    // Money that the customer paid by bank never was in the driver's hands. Older cash is in the opening balance.
    const isUncounted = payload.method === "cash" && payload.receivedDate >= countedOn;
    return isUncounted ? "reportedCollected" : "undecided";
  }
  const { paymentClaim, incurredDate } = payload;
  // Cash that was spent before the opening balance was counted isn't in it.
  const isCounted = paymentClaim === "company_funds" && incurredDate >= countedOn;
  if (isCounted) return status === "approved" ? "spent" : "reportedSpent";
  if (status !== "approved") return "undecided";
  return paymentClaim === "personal_funds" ? "owed" : null;
}

type MoneyClaim = Exclude<FieldClaim, { kind: "delivery" }>;

const told = ({ id, description, incurredDate, amountCentavos }: ExpenseRecord): UnrecordedExpense => ({
  id,
  description,
  incurredDate,
  amountCentavos,
});
