import { groupedBy } from "../../basics/grouped";
import { deepFreeze, rememberFrozen } from "../../basics/records";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { CashEntry, ExpenseRecord } from "../model/records";
import type { ActorFacts, DriverFacts } from "../model/snapshots";
import { sumCentavos, type Centavos } from "../money";
import { validateCashDriver } from "../subjects";
import { approvedExpensesOf } from "./driver-expenses";

/** The company cash that a driver holds, and how it came to that. */
export interface DriverCashPosition {
  opening: Centavos;
  entries: readonly CashEntry[];
  /** May be negative: nothing stops a driver from handing over more than was tracked. */
  balance: Centavos;
  collections: Centavos;
  advances: Centavos;
  handovers: Centavos;
  expenses: Centavos;
  counts: readonly CashEntry[];
  /** The counts that differed from the tracked balance. */
  discrepancies: readonly CashEntry[];
  /** Approved company-funds expenses that no driver cash has paid yet. */
  unverifiedExpenses: readonly UnverifiedExpense[];
}

export type UnverifiedExpense = Pick<
  ExpenseRecord,
  "id" | "tripId" | "description" | "amountCentavos" | "version"
>;

export interface DriverCashLedger {
  /** The entries of all drivers, in posting order. */
  entries: readonly CashEntry[];
  /** By driver id. */
  balances: ReadonlyMap<string, Centavos>;
  paidExpenses: ReadonlySet<string>;
}

/** The cash position of a driver who works for the company now. */
export function driverCashBalance(
  book: MoneyBook,
  actor: ActorFacts,
  driver: DriverFacts,
): DriverCashPosition {
  authorizeExpense(actor, book.companyId);
  validateCashDriver(driver, book.companyId);
  return historicalDriverCashBalance(book, actor, driver);
}

/** The cash position of any driver the company ever had. Drivers read their own alone. */
export function historicalDriverCashBalance(
  book: MoneyBook,
  actor: ActorFacts,
  driver: Pick<DriverFacts, "id" | "companyId">,
): DriverCashPosition {
  authorizeExpense(actor, book.companyId);
  expenseId(driver.id);
  requireCost(driver.companyId === book.companyId, "Same company driver history required");
  requireCost(
    actor.role !== "driver" || actor.userId === driver.id,
    "Only your own driver cash is available",
  );
  return driverCashPosition(book, driver.id);
}

/** Doesn't check who reads it: the caller must have done so. */
export function driverCashPosition(book: MoneyBook, driverId: string): DriverCashPosition {
  const { balances, paidExpenses } = driverCashLedger(book);
  const entries = cashEntriesOf(book, driverId);
  const counts = entries.filter((entry) => entry.action === "count");
  const total = (action: CashEntry["action"]) =>
    sumCentavos(entries.filter((entry) => entry.action === action).map((entry) => entry.amountCentavos));
  return deepFreeze({
    opening: total("opening"),
    entries,
    balance: balances.get(driverId) ?? 0,
    collections: total("collection"),
    advances: total("advance"),
    handovers: total("handover"),
    expenses: total("expense"),
    counts,
    discrepancies: counts.filter((entry) => entry.discrepancyCentavos !== 0),
    unverifiedExpenses: approvedExpensesOf(book, driverId, "company_funds")
      .filter((expense) => !paidExpenses.has(expense.id))
      .map(({ id, tripId, description, amountCentavos, version }) => ({
        id,
        tripId,
        description,
        amountCentavos,
        version,
      })),
  });
}

/** The driver's cash history, in posting order. The caller must have checked who reads it. */
export function cashEntriesOf(book: MoneyBook, driverId: string): readonly CashEntry[] {
  return entriesByDriver(book).get(driverId) ?? [];
}

/** The cash of all drivers. The caller must have checked who reads it. */
export const driverCashLedger = rememberFrozen((book: MoneyBook): DriverCashLedger => {
  const state = memoryOf(book);
  const balances = new Map<string, Centavos>();
  for (const [driverId, { balance }] of state.all("driver-cash")) balances.set(driverId, balance);
  return Object.freeze({
    entries: Object.freeze([...state.all("cash-entry").values()]),
    balances,
    paidExpenses: new Set(state.keys("cash-expense-paid")),
  });
});

const entriesByDriver = rememberFrozen((book: MoneyBook) =>
  groupedBy(driverCashLedger(book).entries, (entry) => entry.driverId),
);
