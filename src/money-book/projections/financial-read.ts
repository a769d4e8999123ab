/*
 * Turns the book into the summary and rows of a financial view, whichever of the six is asked for.
 * `financialProjection` picks the projector by view; a projector looks up its subject where it has
 * one, lets a view function compute the figures, and maps the entries to one common row form.
 * Paging is a separate step on the finished rows, so the summary covers the whole view and not the
 * page. Nothing is written to the book.
 */
import type { MoneyBook } from "../book/money-book";
import { requireFinancial } from "../financial-error";
import { expenseId } from "../identifier";
import type {
  FinancialReadPage,
  FinancialReadRequest,
  FinancialReadRow,
  FinancialSummaries,
  FinancialView,
} from "../messages/financial-read";
import type { ActorFacts, ChargeSource } from "../model/snapshots";
import { COST_CATEGORIES } from "../money";
import { findCustomer, findDriver, type SubjectLookup } from "../subject-lookup";
import { collectionReports } from "../views/collections";
import { pageCount, pageOf, rowsBetween } from "../views/posted-rows";
import { driverReimbursements } from "../views/reimbursements";
import { customerStatementData, driverStatementData, type StatementData } from "../views/statements";
import { summarizeTripExpenses, visibleExpenses } from "../views/trip-expenses";
import {
  collectionReadRow,
  expenseReadRow,
  reimbursementReadRow,
  statementRow,
  statusCounts,
} from "./read-rows";

/** All that a view shows, before it is paged: its summary, and its rows in the order of the book. */
export interface ReadProjection<View extends FinancialView = FinancialView> {
  summary: FinancialSummaries[View];
  rows: readonly FinancialReadRow[];
}

/**
 * The type parameter ties a projector to the summary of its own view, so one that returns another
 * view's totals doesn't compile.
 */
type Projector<View extends FinancialView> = (
  lookup: SubjectLookup,
  book: MoneyBook,
  actor: ActorFacts,
  subjectId: string,
) => Promise<ReadProjection<View>>;

/**
 * The mapped type asks for an entry per view: a new member of FinancialView without a projector is
 * a compile error.
 */
const PROJECTORS: { readonly [View in FinancialView]: Projector<View> } = {
  async customer(lookup, book, actor, subjectId) {
    const customer = await findCustomer(lookup, subjectId, book.companyId);
    return statement(customerStatementData(book, actor, customer));
  },
  async driver(lookup, book, actor, subjectId) {
    const driver = await findDriver(lookup, subjectId, book.companyId);
    return statement(driverStatementData(book, actor, driver));
  },
  async trip(lookup, book, actor, subjectId) {
    const trip = await lookup.chargeTrip(subjectId);
    // A lookup that finds nothing gives undefined here, so a missing trip and one with another id
    // are refused alike. The company is checked in the projection that follows.
    requireFinancial(trip?.id === subjectId, "forbidden");
    return financialTripHistoryProjection(book, actor, trip);
  },
  async expenses(_lookup, book, actor) {
    const expenses = visibleExpenses(book, actor);
    // Summary and rows come from the same visible expenses, so a driver's counts leave out what
    // the driver can't see.
    return { summary: statusCounts(expenses), rows: expenses.map(expenseReadRow) };
  },
  async collections(_lookup, book, actor) {
    const collections = collectionReports(book, actor);
    return { summary: statusCounts(collections), rows: collections.map(collectionReadRow) };
  },
  async reimbursements(lookup, book, actor, subjectId) {
    const driver = await findDriver(lookup, subjectId, book.companyId);
    // The entries become rows; the three totals are passed on as the view computed them.
    const { approved, reimbursed, payable, entries } = driverReimbursements(book, actor, driver);
    return { summary: { approved, reimbursed, payable }, rows: entries.map(reimbursementReadRow) };
  },
};

export async function financialProjection(
  lookup: SubjectLookup,
  book: MoneyBook,
  actor: ActorFacts,
  { view, subjectId }: FinancialReadRequest,
): Promise<ReadProjection> {
  // Views without a subject carry null, and their projectors don't read the parameter.
  return PROJECTORS[view](lookup, book, actor, subjectId ?? "");
}

/** What a trip cost and earned. Before it is charged, all kinds of costs count as missing. */
export function financialTripHistoryProjection(
  book: MoneyBook,
  actor: ActorFacts,
  trip: Pick<ChargeSource, "id" | "companyId">,
): ReadProjection<"trip"> {
  // Checked here and not in the projector, since this function is also called directly with a
  // trip.
  requireFinancial(trip.companyId === book.companyId, "forbidden");
  expenseId(trip.id);
  // `margin` is null until the trip is charged, and the charges and the margin are then null too,
  // not zero. With 85,000 charged and 150,000 approved the margin is -65,000.
  const { approved, pending, rejected, margin } = summarizeTripExpenses(book, actor, trip.id);
  return {
    summary: {
      approvedCentavos: approved.amountCentavos,
      pendingCentavos: pending.amountCentavos,
      rejectedCentavos: rejected.amountCentavos,
      chargesCentavos: margin ? margin.effectiveCharges.totalCentavos : null,
      marginCentavos: margin ? margin.marginCentavos : null,
      pendingCount: pending.count,
      missingCategories: margin ? margin.missingCategories.length : COST_CATEGORIES.length,
      completeness: margin ? margin.completeness : "unpriced",
    },
    rows: [],
  };
}

/** The page that was asked for. One past the end means that the records have changed since the first. */
export function pageFinancialRows(
  rows: readonly FinancialReadRow[],
  { page, from, to }: Pick<FinancialReadRequest, "page" | "from" | "to">,
): Pick<FinancialReadPage, "page" | "pages" | "total" | "matching" | "rows"> {
  // The range is applied before the paging, so `pages` and `matching` count the rows within it,
  // while `total` counts all that were given.
  const matching = rowsBetween(rows, from, to);
  const pages = pageCount(matching.length);
  // An empty result still counts as one page, so page 0 is accepted there. With one page, asking
  // for page 1 is a conflict, and the reader has to start again from the first.
  requireFinancial(page < pages, "conflict");
  return { page, pages, total: rows.length, matching: matching.length, rows: pageOf(matching, page) };
}

/**
 * Shared by customers and drivers: the current totals become the summary, whatever their type.
 */
function statement<Totals>({ current, rows }: StatementData<Totals>) {
  return { summary: current, rows: rows.map(statementRow) };
}
