import { groupedBy } from "../../basics/grouped";
import { rememberFrozen } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import type { PaymentClaim } from "../model/commands";
import type { ExpenseRecord } from "../model/records";

/** The driver's approved expenses that were paid in this way, in record order. */
export function approvedExpensesOf(
  book: MoneyBook,
  driverId: string,
  paymentClaim: PaymentClaim,
): readonly ExpenseRecord[] {
  const approved = approvedByAuthor(book).get(driverId) ?? [];
  return approved.filter((expense) => expense.paymentClaim === paymentClaim);
}

const approvedByAuthor = rememberFrozen((book: MoneyBook) =>
  groupedBy(
    book.records.filter((expense) => expense.status === "approved"),
    (expense) => expense.authorId,
  ),
);
