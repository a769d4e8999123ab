import type { MoneyReader } from "../../field-server/money/financial-history";
import type { LeaseGuard } from "../../field-server/ports";
import type { MoneyBook } from "../../money-book/book/money-book";
import { requireFinancial } from "../../money-book/financial-error";
import {
  MOST_CHOICES,
  parseActionContext,
  parseActionContextRequest,
  type ActionContext,
  type ActionContextRequest,
  type TripChoice,
} from "../../money-book/messages/action-context";
import type { CostSourceDetail, CostSourceRequest } from "../../money-book/messages/cost-source";
import type { MoneySourceDetail, MoneySourceRequest } from "../../money-book/messages/money-source";
import { sourceActions, type SourceDetail } from "../../money-book/messages/source-actions";
import type { ExpenseRecord } from "../../money-book/model/records";
import { projectCostSource } from "../../money-book/projections/cost-source";
import { projectMoneySource } from "../../money-book/projections/money-source";
import type { Lookup } from "../../money-book/subject-lookup";
import { driverCashBalance } from "../../money-book/views/driver-cash";
import type { CompanySessionLease } from "../../session/company-session";
import type { LocalBooks } from "./local-books";
import type { LocalCompanies, LocalCompany } from "./local-company";

/** What one reader answers from: one company's book, as the member may see it. */
export interface LocalReading {
  lease: CompanySessionLease;
  book: MoneyBook;
  company: LocalCompany;
}

export interface LocalReaderPorts {
  books: Pick<LocalBooks, "read">;
  guard: LeaseGuard;
  companies: LocalCompanies;
}

/** Makes readers that answer nobody whose lease has ended since they asked. */
export function createLocalReader({ books, guard, companies }: LocalReaderPorts) {
  return <Request extends { companyId: string }, Reply>(
    answer: (reading: LocalReading, request: Request) => Promise<Reply>,
  ): MoneyReader<Request, Reply> => ({
    async read(request, userId, role, token) {
      const { companyId } = request;
      const lease = guard.capture(companyId, userId, role, token);
      const book = await books.read(companyId);
      guard.check(lease);
      const reply = await answer({ lease, book, company: companies.of(companyId) }, request);
      guard.check(lease);
      return reply;
    },
  });
}

/** Where the workspaces differ when the form of an action is opened. */
export interface FormRules {
  /** Refuses to open the form of an action that the record no longer allows. Otherwise only saving it is refused. */
  requiresAllowedAction: boolean;
  /** Also offers trips that have a share of the fuel expense already. */
  offersSplitTrips: boolean;
}

/** The records of a company that the office acts on, and what the form of each action needs. */
export function createLocalSourceReaders(ports: LocalReaderPorts, rules: FormRules) {
  const reader = createLocalReader(ports);
  return {
    cost: reader(costSource),
    money: reader(moneySource),
    context: reader((reading, request: ActionContextRequest) => contextOf(reading, request, rules)),
  };
}

async function costSource(
  { lease, book, company }: LocalReading,
  request: CostSourceRequest,
): Promise<CostSourceDetail> {
  const { view, sourceId } = request;
  const tripId = view === "expense" ? expenseOf(book, sourceId).tripId : sourceId;
  const trip = await company.sources.operations.expenseTrip(tripId);
  requireFinancial(trip, "forbidden");
  return projectCostSource(book, lease, trip, request);
}

async function moneySource(
  { lease, book, company }: LocalReading,
  request: MoneySourceRequest,
): Promise<MoneySourceDetail> {
  const { driver, customer, sources } = company;
  const { view, sourceId } = request;
  const tripId =
    view === "reimbursement"
      ? expenseOf(book, sourceId).tripId
      : book.collections?.find(({ id }) => id === sourceId)?.command.tripId;
  const find = async <Trip>(lookup: Lookup<Trip>) => (tripId && (await lookup(tripId))) || null;
  const subjects = {
    driver,
    customer,
    expenseTrip: await find(sources.operations.expenseTrip),
    collectionTrip: await find(sources.operations.collectionTrip),
  };
  return projectMoneySource(book, lease, subjects, request);
}

/** An expense with photos is refused: no device has its photos to show. */
function expenseOf(book: MoneyBook, id: string): ExpenseRecord {
  const expense = book.records.find((record) => record.id === id);
  requireFinancial(expense && !expense.attachments?.length, "forbidden");
  return expense;
}

async function contextOf(
  reading: LocalReading,
  asked: ActionContextRequest,
  { requiresAllowedAction, offersSplitTrips }: FormRules,
): Promise<ActionContext> {
  const request = parseActionContextRequest(asked);
  const { protocol, companyId, view, sourceId, action } = request;
  const source = { protocol, companyId, sourceId };
  const detail =
    view === "expense" || view === "trip"
      ? await costSource(reading, { ...source, view })
      : await moneySource(reading, { ...source, view });
  requireFinancial(!requiresAllowedAction || sourceActions(detail).includes(action), "forbidden");
  const { lease, book, company } = reading;
  const context: ActionContext = {
    ...request,
    userId: detail.userId,
    role: detail.role,
    revision: book.revision,
    trips: action === "allocate-fuel" ? fuelTrips(company, offersSplitTrips ? null : detail) : [],
    cashExpenses:
      action === "record-driver-cash"
        ? driverCashBalance(book, lease, company.driver).unverifiedExpenses
        : [],
    attachments: [],
  };
  return parseActionContext(context, { view, sourceId, action }, detail);
}

/** All trips, or those that carry no part of this expense yet. */
function fuelTrips({ sources }: LocalCompany, detail: SourceDetail | null): readonly TripChoice[] {
  const lines = detail?.view === "expense" ? detail.expense.fuel?.lines : undefined;
  const taken = new Set(lines?.map(({ tripId }) => tripId));
  return sources.operations.expenseTripChoices(MOST_CHOICES).filter(({ id }) => !taken.has(id));
}
