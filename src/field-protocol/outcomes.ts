import { deepFreeze, isRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { canonicalCopy } from "../money-book/canonical-json";
import { isUncountedCash, type UncountedCash } from "../money-book/messages/unrecorded-money";
import type { CollectionRecord, ExpenseRecord } from "../money-book/model/records";
import type { Centavos } from "../money-book/money";
import { id } from "../trips/checks";
import { bookIdOf, currentFinancialTrip, type AdmissionLink } from "./admission";
import { seenToTimes } from "./changed-reports";
import { exact, fingerprint, iso } from "./checks";
import type { FieldOwner } from "./download";
import { ensure } from "./field-error";
import type { FieldState } from "./state";

/** What became of a driver's reports of money, and where the driver stands with the company. */
export interface DriverFinancialOutcomes extends FieldOwner {
  protocol: 1;
  rows: readonly FinancialOutcome[];
  totals: DriverMoneyTotals;
  /**
   * The ids of those of the driver's reports for which the office noted that nothing is left to do. Absent when
   * there are none.
   */
  seenTo?: readonly string[];
  /** Money that the driver's tracked cash doesn't show yet. Older servers don't send it. */
  uncounted?: UncountedCash;
}

export interface FinancialOutcome {
  sourceId: string;
  requestId: string;
  sha256: string;
  kind: AdmissionLink["kind"];
  /** Null until the office has opened the report. */
  bookId: string | null;
  status: OutcomeStatus;
  version: number;
  /** When the office decided on the report. Before that, when the report was taken into the book. */
  at: string | null;
}

export interface DriverMoneyTotals {
  /** Company cash that the driver holds; may be negative. */
  custodyCentavos: Centavos;
  /** What the driver paid for the company and has not got back. */
  personalPayableCentavos: Centavos;
  reimbursedCentavos: Centavos;
}

/** The version of a report in each status: 0 before the book has it, 1 in the book, 2 once decided. */
const VERSIONS = { needs_review: 0, assignment_changed: 0, pending: 1, approved: 2, rejected: 2 };
type OutcomeStatus = keyof typeof VERSIONS;

/** The book's record of an admitted report. */
export type AdmittedRecord = Pick<ExpenseRecord | CollectionRecord, "status" | "decision">;

const MOST_ROWS = 1000;

/**
 * Tells a driver what became of each report of money, from the book's record once there is one. If nobody can
 * decide on a report any more, because its trip went to somebody else or was cancelled, it isn't shown as
 * waiting.
 */
export function financialOutcomes(
  state: FieldState,
  recordOf: (link: AdmissionLink) => AdmittedRecord | null,
  links: readonly AdmissionLink[],
  userId: string,
  totals: DriverMoneyTotals,
  maxRows = MOST_ROWS,
): DriverFinancialOutcomes {
  const linksBySource = new Map<string, AdmissionLink>();
  for (const link of links) if (!linksBySource.has(link.sourceId)) linksBySource.set(link.sourceId, link);

  const downloadsById = new Map(state.downloads.map((download) => [download.receiptId, download]));
  const rows = state.claims
    .filter(({ authorId, claim }) => authorId === userId && claim.kind !== "delivery")
    .map((row) => {
      const { sourceId, requestId, kind, downloadId } = row.claim;
      const link = linksBySource.get(sourceId);
      const record = link && recordOf(link);
      ensure(!link || record, "unavailable");
      const report = { sourceId, requestId, sha256: row.wire.sha256, kind };
      const download = downloadsById.get(downloadId);
      if (!record?.decision && !(download && currentFinancialTrip(state, { row, download }))) {
        return { ...report, bookId: null, status: "assignment_changed", version: 0, at: null };
      }
      const status = record?.status ?? "needs_review";
      return {
        ...report,
        bookId: link?.bookId ?? null,
        status,
        version: VERSIONS[status],
        at: record?.decision?.at ?? link?.admittedAt ?? null,
      };
    });
  const { companyId } = state;
  const seenToAt = seenToTimes(state);
  const seenTo = state.claims
    .filter(({ authorId, claim }) => authorId === userId && seenToAt.has(claim.sourceId))
    .map(({ claim }) => claim.sourceId);
  return parseDriverFinancialOutcomes(
    { protocol: 1, companyId, userId, rows, totals, ...(seenTo.length > 0 && { seenTo }) },
    { companyId, userId },
    maxRows,
  );
}

/** Checks the outcomes of one driver, on both ends of the line. */
export function parseDriverFinancialOutcomes(
  value: unknown,
  { companyId, userId }: FieldOwner,
  maxRows = MOST_ROWS,
): DriverFinancialOutcomes {
  const { uncounted, seenTo, ...known } = isRecord(value) ? value : {};
  exact(known, "protocol companyId userId rows totals");
  const { rows, totals } = known;
  ensure(known.protocol === 1 && known.companyId === companyId && known.userId === userId, "unavailable");
  ensure(uncounted === undefined || isUncountedCash(uncounted), "unavailable");
  id(companyId);
  id(userId);
  ensure(Array.isArray(rows) && rows.length <= maxRows, "unavailable");
  ensure(seenTo === undefined || Array.isArray(seenTo));
  for (const sourceId of seenTo ?? []) id(sourceId);
  const seen = new Set<string>();
  for (const row of rows as unknown[]) seen.add(requireOutcome(row, seen));
  exact(totals, "custodyCentavos personalPayableCentavos reimbursedCentavos");
  ensure(
    isWhole(totals.custodyCentavos) &&
      isWhole(totals.personalPayableCentavos, 0) &&
      isWhole(totals.reimbursedCentavos, 0),
    "unavailable",
  );
  return deepFreeze<unknown>(canonicalCopy(value)) as DriverFinancialOutcomes;
}

/** Returns the id of the report, which must not be among those that were seen. */
function requireOutcome(row: unknown, seen: ReadonlySet<string>): string {
  exact(row, "sourceId requestId sha256 kind bookId status version at");
  const { sourceId, sha256, kind, bookId, status, version, at } = row;
  id(sourceId);
  id(row.requestId);
  fingerprint(sha256);
  const isInBook = bookId !== null;
  ensure(
    !seen.has(sourceId) &&
      (kind === "expense" || kind === "collection") &&
      typeof status === "string" &&
      Object.hasOwn(VERSIONS, status) &&
      version === VERSIONS[status as OutcomeStatus] &&
      isInBook === version > 0 &&
      (isInBook ? bookId === bookIdOf(sha256) : at === null),
    "unavailable",
  );
  if (isInBook) iso(at);
  return sourceId;
}
