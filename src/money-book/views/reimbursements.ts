import { groupedBy } from "../../basics/grouped";
import { deepFreeze, rememberFrozen } from "../../basics/records";
import { validatedBook } from "../book/book";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import type { ExpenseRecord, ReimbursementPayment } from "../model/records";
import type { ActorFacts, DriverFacts } from "../model/snapshots";
import { subtractCentavos, sumCentavos, type Centavos } from "../money";
import { validateCashDriver } from "../subjects";
import { approvedExpensesOf } from "./driver-expenses";

/** What a driver paid for the company, and how much of it was paid back. */
export interface DriverPayables<Payment = ReimbursementPayment> {
  /** The driver's approved personal-funds expenses. */
  expenses: readonly PayableExpense[];
  entries: readonly Payment[];
  approved: Centavos;
  reimbursed: Centavos;
  payable: Centavos;
}

export interface PayableExpense extends Pick<
  ExpenseRecord,
  "id" | "tripId" | "description" | "amountCentavos" | "version"
> {
  paid: Centavos;
  remaining: Centavos;
}

/** A payment as its reader may see it: the office's notes are not for drivers. */
export type ReadablePayment = Omit<ReimbursementPayment, "note"> & { note?: string };

export interface ReimbursementLedger {
  /** The payments to all drivers, in posting order. */
  entries: readonly ReimbursementPayment[];
  /** By expense id. */
  totals: ReadonlyMap<string, Centavos>;
}

/** What the company owes a driver for expenses. A driver may read only their own. */
export function driverReimbursements(
  book: MoneyBook,
  actor: ActorFacts,
  driver: DriverFacts,
): DriverPayables<ReadablePayment> {
  authorizeExpense(actor, book.companyId);
  validateCashDriver(driver, book.companyId);
  requireCost(
    actor.role !== "driver" || actor.userId === driver.id,
    "Only your own reimbursements are available",
  );
  const payables = reimbursementPayables(validatedBook(book, actor.companyId), driver.id);
  if (actor.role !== "driver") return payables;
  return deepFreeze({ ...payables, entries: payables.entries.map(({ note: _note, ...payment }) => payment) });
}

/** Doesn't check who reads it: the caller must have done so. */
export function reimbursementPayables(book: MoneyBook, driverId: string): DriverPayables {
  const { totals } = reimbursementLedger(book);
  const expenses = approvedExpensesOf(book, driverId, "personal_funds").map(
    ({ id, tripId, description, amountCentavos, version }): PayableExpense => {
      const paid = totals.get(id) ?? 0;
      const remaining = subtractCentavos(amountCentavos, paid);
      return { id, tripId, description, amountCentavos, version, paid, remaining };
    },
  );
  return deepFreeze({
    expenses,
    entries: paymentsByDriver(book).get(driverId) ?? [],
    approved: sumCentavos(expenses.map((expense) => expense.amountCentavos)),
    reimbursed: sumCentavos(expenses.map((expense) => expense.paid)),
    payable: sumCentavos(expenses.map((expense) => expense.remaining)),
  });
}

export const reimbursementLedger = rememberFrozen((book: MoneyBook): ReimbursementLedger => {
  const state = memoryOf(book);
  return Object.freeze({
    entries: Object.freeze([...state.all("reimbursement").values()]),
    totals: new Map(state.all("reimbursed")),
  });
});

const paymentsByDriver = rememberFrozen((book: MoneyBook) =>
  groupedBy(reimbursementLedger(book).entries, (payment) => payment.driverId),
);
