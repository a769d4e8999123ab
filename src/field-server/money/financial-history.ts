import { json } from "../../field-protocol/checks";
import type { SetupRecord } from "../../field-protocol/dispatch/setup-records";
import { requireFinancial } from "../../money-book/financial-error";
import {
  parseFinancialRead,
  parseFinancialReadPage,
  type FinancialReadPage,
  type FinancialReadRequest,
} from "../../money-book/messages/financial-read";
import type { ActorFacts, CompanyRole, DriverFacts } from "../../money-book/model/snapshots";
import {
  financialTripHistoryProjection,
  pageFinancialRows,
} from "../../money-book/projections/financial-read";
import { createDriverLookup } from "../company-drivers";
import {
  ALL_DRIVERS,
  type FieldFinancialSnapshot,
  type FieldServiceDeps,
  type SubjectHistory,
} from "../ports";
import {
  readCompanyMoney,
  readMoneyDirectory,
  type CompanyMoneyDeps,
  type CompanyMoneyReply,
  type MoneyDirectory,
} from "./company-money";
import { captureFieldFinancialRead } from "./financial-lease";
import { readTripBook } from "./trip-book";

/** The views that drivers may read, and there only what is about themselves. */
const DRIVERS_VIEWS: readonly FinancialReadRequest["view"][] = [
  "expenses",
  "collections",
  "driver",
  "reimbursements",
];

export type FinancialHistoryDeps = CompanyMoneyDeps & Pick<FieldServiceDeps, "authorize">;

/** The company's statements and lists, page by page, and what the office needs to begin its work on money. */
export interface FieldFinancialHistory {
  financial: MoneyReader<FinancialReadRequest, FinancialReadPage>;
  directory(): Promise<MoneyDirectory>;
  companyMoney(): Promise<CompanyMoneyReply>;
}

/** Reads as the given member, once the token is found to be theirs. */
export interface MoneyReader<Request, Reply> {
  read(request: Request, userId: string, role: CompanyRole, token: string): Promise<Reply>;
}

export function createFieldFinancialHistory(deps: FinancialHistoryDeps): FieldFinancialHistory {
  return {
    financial: { read: (...asked) => readPage(deps, ...asked) },
    directory: () => readMoneyDirectory(deps),
    companyMoney: () => readCompanyMoney(deps),
  };
}

/**
 * Every page carries a fingerprint of its whole list. If the list has changed since the first page was read, the
 * next page is refused with "conflict".
 */
async function readPage(
  deps: FinancialHistoryDeps,
  request: FinancialReadRequest,
  userId: string,
  role: CompanyRole,
  token: string,
): Promise<FinancialReadPage> {
  const read = parseFinancialRead(request);
  const { companyId, view, subjectId } = read;
  const captured = await captureFieldFinancialRead(deps, companyId, userId, role, token);
  const isOwn = DRIVERS_VIEWS.includes(view) && (subjectId === null || subjectId === userId);
  requireFinancial(role !== "driver" || isOwn, "forbidden");
  const drivers = createDriverLookup(deps.driver, companyId);
  const check = async () => {
    await captured.check();
    drivers.check();
  };

  const page = await deps.store.transaction(
    companyId,
    async (snapshot) => {
      const { summary, rows, mark } = await historyOf(snapshot, captured.ticket, read, drivers.driver);
      // Without the revision, a driver's pages stay valid while other people's money changes, and don't show that
      // it does.
      const revision = role === "driver" ? null : snapshot.money.revision;
      const listing = { ...read, snapshot: null, page: 0 };
      const fingerprint = await deps.digest(json({ request: listing, user: userId, role, revision, mark }));
      requireFinancial(read.snapshot === null || read.snapshot === fingerprint, "conflict");
      const answer = {
        ...read,
        userId,
        revision,
        snapshot: fingerprint,
        summary,
        ...pageFinancialRows(rows, read),
      };
      return { result: parseFinancialReadPage(answer, read, userId, role) };
    },
    check,
  );
  await check();
  return page;
}

async function historyOf(
  { state, setup, money }: FieldFinancialSnapshot,
  reader: ActorFacts,
  { companyId, view, subjectId }: FinancialReadRequest,
  driver: (id: string) => DriverFacts,
): Promise<SubjectHistory> {
  if (view === "expenses" || view === "collections") {
    return money.history(view, reader.role === "driver" ? reader.userId : ALL_DRIVERS);
  }
  // Requests for the views below always name a subject.
  const id = subjectId!;
  const isSubject = (record: Pick<SetupRecord, "id" | "companyId">) =>
    record.id === id && record.companyId === companyId;
  if (view === "trip") {
    const trip = state.trips.find(isSubject);
    requireFinancial(trip, "forbidden");
    const projection = financialTripHistoryProjection(await readTripBook(money, id), reader, trip);
    return { ...projection, mark: projection };
  }
  if (view === "customer") {
    // Archived customers are found, too: their money stays in the book.
    const customer = setup.find((record) => record.kind === "customer" && isSubject(record));
    requireFinancial(customer, "forbidden");
  } else {
    driver(id);
  }
  return money.history(view, id);
}
