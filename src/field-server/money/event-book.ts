import type { MoneyBook } from "../../money-book/book/money-book";
import type { FinancialCommand } from "../../money-book/messages/financial-request";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import type { FieldMoneyPort } from "../ports";

/** As much of the book as the event of one command is made of: the records that the command names. */
export async function eventBook(
  money: FieldMoneyPort,
  command: FinancialCommand | OperationCommand,
): Promise<MoneyBook> {
  const { expenseId, collectionId, chargeId } = command as Partial<
    Record<"expenseId" | "collectionId" | "chargeId", string>
  >;
  const isReview = command.kind === "review-collection";
  const book = await money.state((reads) => {
    if (expenseId) reads.event(expenseId);
    if (isReview) reads.entity("collection", collectionId!);
    if (chargeId) reads.entity("charge", chargeId);
  });
  const expense = expenseId ? book.event(expenseId) : null;
  const collection = isReview ? book.entity("collection", collectionId!) : null;
  const charge = chargeId ? book.entity("charge", chargeId) : null;
  return {
    companyId: money.companyId,
    revision: money.revision,
    records: [],
    events: expense ? [expense.event] : [],
    ...(collection && { collections: [collection] }),
    ...(charge && { charges: [charge] }),
  };
}
