import { groupedBy } from "../../basics/grouped";
import { rememberFrozen } from "../../basics/records";
import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import { approvedDriverExpense } from "../costs/driver-expense";
import type { PaymentClaim } from "../model/commands";
import type { ExpenseRecord } from "../model/records";

/**
 * The driver's approved expenses that were paid in this way, in the order of the book. Expenses that the same
 * person submitted as office staff are left out, because they can't be settled with a driver.
 */
export function approvedExpensesOf(
  book: MoneyBook,
  driverId: string,
  paymentClaim: PaymentClaim,
): readonly ExpenseRecord[] {
  const approved = approvedByDriver(book).get(driverId) ?? [];
  return approved.filter((expense) => expense.paymentClaim === paymentClaim);
}

const approvedByDriver = rememberFrozen((book: MoneyBook) => {
  const state = memoryOf(book);
  return groupedBy(
    book.records.filter(({ id, authorId, paymentClaim }) =>
      approvedDriverExpense(state, id, authorId, paymentClaim),
    ),
    (expense) => expense.authorId,
  );
});
