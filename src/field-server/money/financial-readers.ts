/*
 * Reads one record for a member of the office, or what the form of an action on it needs. Each
 * read takes a lease from the guard and runs in one `readWithSources` call, whose state, money and
 * sources travel on as one `Reading`. `costSource` and `moneySource` gather the needed part of the
 * book with the people and the trip around it, and leave the shaping to a projection. `contextOf`
 * goes through the same two, more strictly, and then adds the form's choices.
 */
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import type { FieldState } from "../../field-protocol/state";
import { requireFinancial } from "../../money-book/financial-error";
import {
  MOST_CHOICES,
  parseActionContext,
  parseActionContextRequest,
  type ActionContext,
  type ActionContextRequest,
  type CashExpenseChoice,
  type TripChoice,
} from "../../money-book/messages/action-context";
import type { CostSourceDetail, CostSourceRequest } from "../../money-book/messages/cost-source";
import type { MoneySourceDetail, MoneySourceRequest } from "../../money-book/messages/money-source";
import {
  parseActionIntent,
  sourceActions,
  type SourceDetail,
} from "../../money-book/messages/source-actions";
import type { ExpenseRecord } from "../../money-book/model/records";
import { projectCostSource, type CostSourceBook } from "../../money-book/projections/cost-source";
import {
  projectMoneySourceOn,
  type MoneySourceBook,
  type MoneySourceSubjects,
} from "../../money-book/projections/money-source";
import type { CompanySessionLease } from "../../session/company-session";
import type { FieldMoneyPort } from "../ports";
import {
  createFieldFinancialHistory,
  type FieldFinancialHistory,
  type FinancialHistoryDeps,
  type MoneyReader,
} from "./financial-history";
import { readWithSources, tripFacts, type FinancialSources } from "./financial-sources";
import { readMoneySourceBook, readUnverifiedExpenses } from "./money-source-book";
import { readTripBook } from "./trip-book";
import { readUncountedCash } from "./unrecorded-money";

/** The records that the office opens to act on them, and what the form of each action needs. */
export interface FieldFinancialReaders extends FieldFinancialHistory {
  cost: MoneyReader<CostSourceRequest, CostSourceDetail>;
  money: MoneyReader<MoneySourceRequest, MoneySourceDetail>;
  context: MoneyReader<ActionContextRequest, ActionContext>;
}

/** What one read works with, in its one transaction. */
interface Reading {
  lease: CompanySessionLease;
  state: FieldState;
  money: FieldMoneyPort;
  sources: FinancialSources;
}

export function createFieldFinancialReaders(deps: FinancialHistoryDeps): FieldFinancialReaders {
  const { guard, limits = SAMPLE_FIELD_LIMITS } = deps;

  /** Reads for the office member whose lease this is. */
  const reader = <Request extends { companyId: string }, Reply>(
    answer: (reading: Reading, request: Request) => Promise<Reply>,
  ): MoneyReader<Request, Reply> => ({
    // The lease is taken first, outside the transaction. The guard takes no drivers, so none of
    // these readers gets as far as the book for them.
    async read(request, userId, role, token) {
      const lease = guard.capture(request.companyId, userId, role, token);
      return readWithSources(deps, lease, ({ state, money }, sources) =>
        answer({ lease, state, money, sources }, request),
      );
    },
  });
  const context = reader((reading, request: ActionContextRequest) => contextOf(reading, request, limits));

  return {
    cost: reader((reading, request) => costSource(reading, request, false)),
    money: reader((reading, request) => moneySource(reading, request, false)),
    context: {
      // Parsed before the lease is taken, so a view and an action that don't go together are
      // refused as "invalid_request" without a transaction.
      read: async (request, ...member) => context.read(parseActionContextRequest(request), ...member),
    },
    ...createFieldFinancialHistory(deps),
  };
}

/**
 * `mustBeCurrent` is true when an action is about to begin: an expense whose trip was assigned
 * anew is then refused with "conflict", though it can still be opened. For the view `trip` the
 * flag has no effect.
 */
async function costSource(
  { lease, money, sources }: Reading,
  request: CostSourceRequest,
  mustBeCurrent: boolean,
): Promise<CostSourceDetail> {
  const { view, sourceId } = request;
  const tripId =
    view === "expense" ? (await sources.original(sourceId, mustBeCurrent)).download.tripId : sourceId;
  const trip = tripFacts(sources.trip(tripId));
  const book = view === "trip" ? await readTripBook(money, tripId) : await expenseBook(money, sourceId);
  return projectCostSource(book, lease, trip, request);
}

/** The part of the book that one expense is shown from. */
async function expenseBook(money: FieldMoneyPort, id: string): Promise<CostSourceBook> {
  // The revision is the whole book's, though at most one record comes with it. An expense that
  // isn't there gives an empty list and no error.
  const { companyId, revision } = money;
  const expense = await readExpense(money, id);
  return { companyId, revision, records: expense ? [expense] : [] };
}

async function readExpense(money: FieldMoneyPort, id: string): Promise<ExpenseRecord | null> {
  const book = await money.state((reads) => void reads.entity("expense", id));
  return book.entity("expense", id);
}

async function moneySource(
  { lease, money, sources }: Reading,
  request: MoneySourceRequest,
  mustBeCurrent: boolean,
): Promise<MoneySourceDetail> {
  const book = await readMoneySourceBook(money, request);
  const subjects = await subjectsOf(sources, book, request, mustBeCurrent);
  return projectMoneySourceOn(book, lease, subjects, request);
}

/**
 * What `sourceId` means depends on the view: a driver for `driver-cash`, an entry for `cash`, and
 * a report for the rest.
 */
async function subjectsOf(
  { driver, original, trip: tripOf }: FinancialSources,
  book: MoneySourceBook,
  { view, sourceId }: MoneySourceRequest,
  mustBeCurrent: boolean,
): Promise<MoneySourceSubjects> {
  if (view === "driver-cash") return { driver: driver(sourceId) };
  if (view === "cash") {
    const entry = book.cashEntry(sourceId);
    requireFinancial(entry, "forbidden");
    // An entry may have come from an expense, a collection or neither. The result of `original`
    // isn't used: the call is there so that its refusal also keeps the entry from being shown. It
    // gets false even when an action begins, so a new assignment of the report's trip doesn't
    // block work on the entry.
    const reportId = entry.expenseId ?? entry.collectionId;
    if (reportId) await original(reportId, false);
    return { driver: driver(entry.driverId) };
  }
  const { row, download } = await original(sourceId, mustBeCurrent);
  const trip = tripOf(download.tripId);
  const { companyId, customer, driverId } = trip;
  const facts = tripFacts(trip);
  // The driver is the report's author, not whoever has the trip now. A trip without a driver falls
  // back to the author in `collectionTrip`, too.
  return {
    driver: driver(row.authorId),
    expenseTrip: facts,
    collectionTrip: { ...facts, driverId: driverId ?? row.authorId, customerId: customer.id },
    customer: { id: customer.id, companyId, label: customer.label, active: true },
  };
}

async function contextOf(
  reading: Reading,
  request: ActionContextRequest,
  limits: FieldLimits,
): Promise<ActionContext> {
  const { lease, state, money } = reading;
  const { protocol, companyId, view, sourceId, action } = request;
  const source = { protocol, companyId, sourceId };
  const detail =
    view === "expense" || view === "trip"
      ? await costSource(reading, { ...source, view }, true)
      : await moneySource(reading, { ...source, view }, true);
  requireFinancial(sourceActions(detail).includes(action), "forbidden");
  // Each list is filled for its own action and is empty otherwise. The review of a collection gets
  // no attachments, since its id finds no expense. `uncounted` is left out altogether for other
  // actions.
  return parseActionContext(
    {
      ...request,
      userId: lease.userId,
      role: lease.role,
      revision: money.revision,
      trips: action === "allocate-fuel" ? fuelTrips(reading, detail, limits.trips) : [],
      cashExpenses: action === "record-driver-cash" ? await cashExpenses(reading, detail) : [],
      attachments: action === "review" ? ((await readExpense(money, sourceId))?.attachments ?? []) : [],
      ...(action === "record-driver-cash" &&
        "driver" in detail && { uncounted: await readUncountedCash(state, money, detail.driver.id) }),
    },
    parseActionIntent({ view, sourceId, action }),
    detail,
    limits.trips,
  );
}

/** Where the rest of the fuel can go: every trip under way that carries no part of it yet. */
function fuelTrips({ sources }: Reading, detail: SourceDetail, mostTrips: number): readonly TripChoice[] {
  // One more than the limit is asked for, to tell a full list from one that was cut: with a limit
  // of 60, 61 choices mean "unavailable", while 60 are offered.
  const choices = sources.sources.operations.expenseTripChoices(mostTrips + 1);
  requireFinancial(choices.length <= mostTrips, "unavailable");
  const lines = detail.view === "expense" ? detail.expense.fuel?.lines : undefined;
  // Without a split, `lines` is undefined and the set is empty, so no trip is left out.
  const taken = new Set(lines?.map(({ tripId }) => tripId));
  return choices.filter(({ id }) => !taken.has(id));
}

/** What the driver paid with company money and has not accounted for: the oldest, up to `MOST_CHOICES`. */
async function cashExpenses(
  { money, sources }: Reading,
  detail: SourceDetail,
): Promise<readonly CashExpenseChoice[]> {
  if (!("driver" in detail)) return [];
  const driver = sources.driver(detail.driver.id);
  const offered: CashExpenseChoice[] = [];
  // The limit counts what is offered, not what is looked at: an expense that isn't eligible takes
  // no place, and once the list is full, no further one is checked. The order of
  // `readUnverifiedExpenses` is kept.
  for (const expense of await readUnverifiedExpenses(money, driver.id)) {
    if (offered.length === MOST_CHOICES) break;
    const { id, tripId, description, amountCentavos, version } = expense;
    if (await sources.eligible(id)) offered.push({ id, tripId, description, amountCentavos, version });
  }
  return offered;
}
