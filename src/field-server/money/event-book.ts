import type { MoneyBook } from "../../money-book/book/money-book";
import { FinancialError } from "../../money-book/financial-error";
import type { FinancialCommand } from "../../money-book/messages/financial-request";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import type { FieldMoneyPort } from "../ports";

/** The part of the book that a command's event is made with: the records that the command names. */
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

/** How far a server's clock may be behind the book's last event: clocks of two servers differ a little. */
const MOST_BEHIND_MS = 60_000;

/**
 * The time of the next event: `now`, in milliseconds by this server's clock, but never earlier than the book's last
 * event, which another server may have booked by a faster clock.
 */
export async function eventTime(money: Pick<FieldMoneyPort, "state">, now: number): Promise<string> {
  const { maxAt } = (await money.state(() => {})).head();
  const latest = maxAt === null ? now : Math.max(now, Date.parse(maxAt));
  if (latest - now > MOST_BEHIND_MS) {
    console.warn(
      `The clock of this server is ${Math.ceil((latest - now) / 1000)} s behind a company's last entry.`,
    );
    throw new FinancialError("conflict", CLOCK_BEHIND);
  }
  return new Date(latest).toISOString();
}

const CLOCK_BEHIND =
  "The clock of your company’s server is behind, so nothing was saved. Tell whoever runs the server.";
