import { approvedDriverExpense } from "../../money-book/costs/driver-expense";
import type { MoneySourceRequest } from "../../money-book/messages/money-source";
import type { ExpenseRecord, ReimbursementPayment } from "../../money-book/model/records";
import type { MoneySourceBook } from "../../money-book/projections/money-source";
import type { FieldMoneyPort } from "../ports";

/** The part of the book that one record of driver money is shown from. It finds no other records. */
export async function readMoneySourceBook(
  money: FieldMoneyPort,
  { view, sourceId: id }: Pick<MoneySourceRequest, "view" | "sourceId">,
): Promise<MoneySourceBook> {
  const { companyId, revision } = money;
  const book = await money.state((reads) => {
    reads.entity("collection", id);
    reads.entity("expense", id);
    reads.event(id);
    reads.entity("reimbursed", id);
    const entry = reads.entity("cash-entry", id);
    reads.entity("driver-cash", entry?.driverId ?? id);
  });
  const entries = view === "driver-cash" ? (await money.history("driver", id)).rows.length : 0;
  const expense = view === "reimbursement" ? book.entity("expense", id) : null;
  const payments = expense ? await paymentsOf(money, expense) : [];
  return {
    companyId,
    revision,
    collection: (collectionId) => book.entity("collection", collectionId),
    record: (expenseId) => book.entity("expense", expenseId),
    cashEntry: (entryId) => book.entity("cash-entry", entryId),
    cashBalance: (driverId) => book.entity("driver-cash", driverId)?.balance ?? 0,
    cashEntryCount: () => entries,
    reimbursed: (driverId, expenseId) =>
      approvedDriverExpense(book, expenseId, driverId, "personal_funds") && {
        paid: book.entity("reimbursed", expenseId) ?? 0,
        payments,
      },
  };
}

/** What was paid back of an expense, in posting order. */
async function paymentsOf(
  money: FieldMoneyPort,
  { id: expenseId, authorId }: ExpenseRecord,
): Promise<readonly ReimbursementPayment[]> {
  const { rows } = await money.history("reimbursements", authorId);
  const ids = rows.filter(({ relatedIds }) => relatedIds[0] === expenseId).map((row) => row.id);
  const book = await money.state((reads) => {
    for (const id of ids) reads.entity("reimbursement", id);
  });
  return ids.map((id) => book.entity("reimbursement", id)!);
}

/** What a driver paid with company money and has not accounted for, the oldest first. */
export async function readUnverifiedExpenses(
  money: FieldMoneyPort,
  driverId: string,
): Promise<readonly ExpenseRecord[]> {
  const { rows } = await money.history("expenses", driverId);
  const ids = rows
    .filter(({ status, method }) => status === "approved" && method === "company_funds")
    .map((row) => row.id);
  const book = await money.state((reads) => {
    for (const id of ids) {
      reads.event(id);
      reads.entity("expense", id);
      reads.key("cash-expense-paid", id);
    }
  });
  return ids
    .filter((id) => !book.key("cash-expense-paid", id))
    .flatMap((id) => approvedDriverExpense(book, id, driverId, "company_funds") ?? []);
}
