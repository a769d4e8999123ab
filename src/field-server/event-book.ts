import type { MoneyBook } from "../money-book/book/money-book";
import type { FinancialCommand } from "../money-book/messages/financial-request";
import type { OperationCommand } from "../money-book/messages/operation-request";
import type { FieldMoneyPort } from "./ports";

/** As much of the book as the event of one command is made of: the records that the command names. */
export async function eventBook(
  money: FieldMoneyPort,
  command: FinancialCommand | OperationCommand,
): Promise<MoneyBook> {
  const { expenseId, collectionId, chargeId } = command as Readonly<Record<string, unknown>>;
  const expense = typeof expenseId === "string" ? await money.event(expenseId) : null;
  const isReview = command.kind === "review-collection" && typeof collectionId === "string";
  const collection = isReview ? await money.entity("collection", collectionId) : null;
  const charge = typeof chargeId === "string" ? await money.entity("charge", chargeId) : null;
  return {
    companyId: money.companyId,
    revision: money.revision,
    records: [],
    events: expense ? [expense.event] : [],
    ...(collection && { collections: [collection] }),
    ...(charge && { charges: [charge] }),
  };
}
