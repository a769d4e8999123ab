/*
 * Checks a request for one page of a company's money, and the page that answers it, before either
 * is used under its type. The names in financialSummaryKeys drive the rest: the list of views, the
 * summary types and the members that a summary must have. A page is compared with its request and
 * reader first, then its counts, its summary and its rows are checked. A reader starts at page 0
 * without a snapshot and sends back the one received to get further pages. What passes is returned
 * as a frozen copy.
 */
import { isCalendarDate, isCanonicalTime } from "../../basics/dates";
import { isIdentifier } from "../../basics/identifiers";
import { deepFreeze, frozenCopy, hasExactKeys } from "../../basics/records";
import { isTextUpTo } from "../../basics/texts";
import { isWhole } from "../../basics/whole-numbers";
import { canonicalCopy } from "../canonical-json";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type { CompanyRole } from "../model/snapshots";
import type { Centavos } from "../money";
import { pageCount, rowsOnPage } from "../views/posted-rows";

/** What each view sums up, in the order in which screens show it. */
export const financialSummaryKeys = Object.freeze({
  customer: [
    "writtenOff",
    "openingDebt",
    "openingDeposit",
    "openingCredit",
    "creditAvailable",
    "cashAvailable",
    "charges",
    "received",
    "applied",
    "outstanding",
    "unapplied",
    "refunded",
  ],
  driver: [
    "opening",
    "balance",
    "advances",
    "collections",
    "expenses",
    "handovers",
    "unresolvedCounts",
    "unverifiedExpenses",
  ],
  trip: [
    "approvedCentavos",
    "pendingCentavos",
    "rejectedCentavos",
    "chargesCentavos",
    "marginCentavos",
    "pendingCount",
    "missingCategories",
    "completeness",
  ],
  expenses: ["pending", "approved", "rejected"],
  collections: ["pending", "approved", "rejected"],
  reimbursements: ["approved", "reimbursed", "payable"],
} as const);

export type FinancialView = keyof typeof financialSummaryKeys;
/**
 * Holds own keys only, so testing a view against this list refuses inherited names such as
 * "constructor".
 */
export const financialViews = Object.freeze(Object.keys(financialSummaryKeys) as FinancialView[]);

/** Asks for one page of a view of a company's money. */
export interface FinancialReadRequest {
  protocol: 1;
  companyId: string;
  view: FinancialView;
  /** The customer, driver or trip; null for the lists of the whole company. */
  subjectId: string | null;
  /**
   * Counts from 0. Any page after the first needs a snapshot.
   */
  page: number;
  /** Names the state of the book that the first page was read in: a later page belongs to it. */
  snapshot: string | null;
  /**
   * The first and the last day asked for; null leaves that side open. Both may be the same day.
   */
  from: string | null;
  to: string | null;
}

/**
 * A union with one member for each view, so testing the view also settles the type of the summary.
 */
export type FinancialReadPage = { [View in FinancialView]: PageOf<View> }[FinancialView];

interface PageOf<View extends FinancialView> extends Omit<FinancialReadRequest, "view" | "snapshot"> {
  view: View;
  userId: string;
  /** Null for drivers, who aren't told how much is in the book. */
  revision: number | null;
  snapshot: string;
  /** How many rows the view has, and how many of them are within the days asked for. */
  total: number;
  matching: number;
  /**
   * At least 1, even without matches: page 0 must be below this number to be accepted.
   */
  pages: number;
  /** Describes the whole view, whatever the days. */
  summary: FinancialSummaries[View];
  rows: readonly FinancialReadRow[];
}

type Amounts<Name extends string> = Readonly<Record<Name, Centavos>>;

/**
 * The trip is left out of the mapping because its summary holds a word and figures that may be
 * null.
 */
export type FinancialSummaries = {
  [View in Exclude<FinancialView, "trip">]: Amounts<(typeof financialSummaryKeys)[View][number]>;
} & { trip: TripReadSummary };

export interface TripReadSummary extends Amounts<
  "approvedCentavos" | "pendingCentavos" | "rejectedCentavos" | "pendingCount" | "missingCategories"
> {
  /** Both are null until the trip is charged. */
  chargesCentavos: Centavos | null;
  marginCentavos: Centavos | null;
  completeness: "unpriced" | "provisional" | "costs_checked";
}

export interface FinancialReadRow {
  id: string;
  kind: string;
  sourceId: string;
  relatedIds: readonly string[];
  /**
   * Below 0 only where the kind is "correction".
   */
  amountCentavos: Centavos;
  at: string;
  reference: string;
  label: string;
  status: string | null;
  method: string | null;
  businessDate: string | null;
  actorId: string;
  /** The next three are for a driver's cash alone. */
  cashDelta: Centavos | null;
  cashBalanceAfter: Centavos | null;
  countDifference: Centavos | null;
}

const REQUEST = ["protocol", "companyId", "view", "subjectId", "page", "snapshot", "from", "to"] as const;
const PAGE = [...REQUEST, "userId", "revision", "total", "matching", "pages", "summary", "rows"] as const;
const CASH = ["cashDelta", "cashBalanceAfter", "countDifference"] as const;
const ROW = [
  "id",
  "kind",
  "sourceId",
  "relatedIds",
  "amountCentavos",
  "at",
  "reference",
  "label",
  "status",
  "method",
  "businessDate",
  "actorId",
  ...CASH,
] as const;

/**
 * The highest page number, not the number of pages, as counting starts at 0.
 */
const LAST_PAGE = 10_000;
const MOST_RELATED = 20;
const LONGEST_TEXT = 240;
const LONGEST_WORD = 50;
/**
 * The anchors make the whole text count, and capitals are refused, so one fingerprint has one
 * spelling and can be compared with ===.
 */
const FINGERPRINT = /^[0-9a-f]{64}$/;
const ROW_ID = /^[A-Za-z0-9:_-]{1,400}$/;
const ROW_KIND = /^[a-z_-]{1,50}$/;

const COMPLETENESS: readonly unknown[] = [
  "unpriced",
  "provisional",
  "costs_checked",
] satisfies TripReadSummary["completeness"][];

/** The figures that may be null or negative. Every other is a whole number from 0. */
const SUMMARY_RULES: Readonly<Record<string, (value: unknown) => boolean>> = {
  // Without a lower bound isWhole takes negative numbers too: -500 is a driver who is owed cash.
  balance: (value) => isWhole(value),
  chargesCentavos: (value) => value === null || isWhole(value, 0),
  marginCentavos: (value) => value === null || isWhole(value),
  completeness: (value) => COMPLETENESS.includes(value),
};

/** The lists of the whole company, which have no subject. */
const SHARED_VIEWS: readonly FinancialView[] = ["expenses", "collections"];

export function parseFinancialRead(value: unknown): FinancialReadRequest {
  // The members are checked first, as the later terms read them. Null is a valid snapshot for page
  // 0 only, though page 0 may also name one. Dates can be compared as texts because year, month
  // and day stand in that order with fixed widths: "2027-03-02" sorts after "2027-03-01".
  requireFinancial(
    hasExactKeys(value, REQUEST) &&
      value.protocol === 1 &&
      financialViews.includes(value.view as FinancialView) &&
      isIdentifier(value.companyId) &&
      (SHARED_VIEWS.includes(value.view as FinancialView)
        ? value.subjectId === null
        : isIdentifier(value.subjectId)) &&
      isWhole(value.page, 0) &&
      value.page <= LAST_PAGE &&
      (value.snapshot === null ? value.page === 0 : isFingerprint(value.snapshot)) &&
      isDateOrOpen(value.from) &&
      isDateOrOpen(value.to) &&
      (value.from === null || value.to === null || value.from <= value.to),
    "invalid_request",
  );
  // The copy is frozen, so the caller's own object stays as it was.
  return deepFreeze(canonicalCopy(value)) as FinancialReadRequest;
}

/** Checks a page against its request and its reader. One wrong row refuses the whole page. */
export function parseFinancialReadPage(
  page: unknown,
  request: FinancialReadRequest,
  userId: string,
  role: CompanyRole,
): FinancialReadPage {
  financialId(userId);
  // Tests the role at run time as well, so that below everyone who isn't a driver is the owner or
  // the office.
  requireFinancial(role === "owner" || role === "office" || role === "driver", "unavailable");
  requireFinancial(hasExactKeys(page, PAGE), "invalid_request");
  // Each member that the page repeats must equal the request. A request without a snapshot takes
  // any well-formed one; otherwise the page must come from the same state of the book, or rows
  // could be missed or repeated between pages.
  requireFinancial(
    page.protocol === 1 &&
      page.companyId === request.companyId &&
      page.view === request.view &&
      page.subjectId === request.subjectId &&
      page.from === request.from &&
      page.to === request.to &&
      page.page === request.page &&
      page.userId === userId &&
      isFingerprint(page.snapshot) &&
      (request.snapshot === null || page.snapshot === request.snapshot),
    "unavailable",
  );
  // A driver must get null as revision, may not open the customer and trip views, and can have
  // only themselves as subject. The other roles must get a real revision.
  requireFinancial(
    role === "driver"
      ? page.revision === null &&
          request.view !== "customer" &&
          request.view !== "trip" &&
          (request.subjectId === null || request.subjectId === userId)
      : isWhole(page.revision, 0),
    "unavailable",
  );
  // Recomputes the number of pages instead of believing it. With 20 rows to a page, 41 matches
  // make 3 pages, so page 2 is the last one that can be asked for.
  requireFinancial(
    isWhole(page.total, 0) &&
      isWhole(page.matching, 0) &&
      page.matching <= page.total &&
      page.pages === pageCount(page.matching) &&
      request.page < page.pages,
    "unavailable",
  );
  requireSummary(page.summary, request.view);
  requireFinancial(
    Array.isArray(page.rows) && page.rows.length === rowsOnPage(page.matching, request.page),
    "unavailable",
  );
  // In the lists of the whole company, a driver sees only their own records.
  const author = role === "driver" && SHARED_VIEWS.includes(request.view) ? userId : null;
  // Ids must be unique within the page. requireRow only reads this set, so the id is added after
  // the row has passed; added before, every row would look like a duplicate.
  const seen = new Set<unknown>();
  for (const row of page.rows as unknown[]) {
    requireRow(row, seen, author, request.view === "driver");
    seen.add(row.id);
  }
  return frozenCopy(page) as unknown as FinancialReadPage;
}

function requireSummary(summary: unknown, view: FinancialView): void {
  // Exact members come first, so the loop meets every figure of the view and nothing else.
  requireFinancial(hasExactKeys(summary, financialSummaryKeys[view]), "invalid_request");
  for (const [name, value] of Object.entries(summary)) {
    // hasOwn keeps inherited names from being taken for a rule. A figure without a rule of its own
    // must be a whole number from 0.
    const fits = Object.hasOwn(SUMMARY_RULES, name) ? SUMMARY_RULES[name]!(value) : isWhole(value, 0);
    requireFinancial(fits, "unavailable");
  }
}

function requireRow(
  row: unknown,
  seen: ReadonlySet<unknown>,
  author: string | null,
  hasCash: boolean,
): asserts row is FinancialReadRow {
  requireFinancial(hasExactKeys(row, ROW), "invalid_request");
  requireFinancial(typeof row.id === "string" && ROW_ID.test(row.id) && !seen.has(row.id), "unavailable");
  financialId(row.sourceId);
  financialId(row.actorId);
  // Outside the driver view the three cash members must be null, and even 0 is refused. Within it
  // each may be null or any whole number, negative ones included. For a correction the bound of
  // -Infinity lifts the minimum but still demands a whole number.
  requireFinancial(
    (author === null || row.actorId === author) &&
      CASH.every((name) => row[name] === null || (hasCash && isWhole(row[name]))) &&
      typeof row.kind === "string" &&
      ROW_KIND.test(row.kind) &&
      isCanonicalTime(row.at) &&
      // A correction is the one row that may take money back.
      isWhole(row.amountCentavos, row.kind === "correction" ? -Infinity : 0) &&
      Array.isArray(row.relatedIds) &&
      row.relatedIds.length <= MOST_RELATED,
    "unavailable",
  );
  for (const id of row.relatedIds as unknown[]) financialId(id);
  // An empty reference or label is fine, but not null; status and method may be null.
  requireFinancial(
    isTextUpTo(row.reference, LONGEST_TEXT) &&
      isTextUpTo(row.label, LONGEST_TEXT) &&
      (row.status === null || isTextUpTo(row.status, LONGEST_WORD)) &&
      (row.method === null || isTextUpTo(row.method, LONGEST_WORD)),
    "unavailable",
  );
  requireFinancial(isDateOrOpen(row.businessDate), "invalid_request");
}

function isFingerprint(value: unknown): value is string {
  return typeof value === "string" && FINGERPRINT.test(value);
}

/**
 * Null is the only way to say that there is no date.
 */
function isDateOrOpen(value: unknown): value is string | null {
  return value === null || isCalendarDate(value);
}
