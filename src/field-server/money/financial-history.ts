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

/** What drivers read, and of what is about one driver, their own alone. */
const DRIVERS_VIEWS: readonly FinancialReadRequest["view"][] = [
  "expenses",
  "collections",
  "driver",
  "reimbursements",
];

export type FinancialHistoryDeps = CompanyMoneyDeps & Pick<FieldServiceDeps, "authorize">;

/** The company's money as it came about, page by page, and what the office begins its work on it from. */
export interface FieldFinancialHistory {
  financial: MoneyReader<FinancialReadRequest, FinancialReadPage>;
  directory(): Promise<MoneyDirectory>;
  companyMoney(): Promise<CompanyMoneyReply>;
}

/** Reads for the member whom the caller says they are. */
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
 * All pages of one listing carry the fingerprint of what the first was cut from: a page of anything
 * else is a "conflict".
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
      // A driver's pages outlast what changes for others, and tell nothing of it.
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
  // The request has one for each of the other views.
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
    // Also one who is archived: their money stays.
    const customer = setup.find((record) => record.kind === "customer" && isSubject(record));
    requireFinancial(customer, "forbidden");
  } else {
    driver(id);
  }
  return money.history(view, id);
}
