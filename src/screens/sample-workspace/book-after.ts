import { rememberFrozen } from "../../basics/records";
import { applyExpenseCommand } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { MoneyEvent } from "../../money-book/model/events";

/** The book as it would be after the event. Worked out once for each book and event. Fails with the book's refusal. */
export function bookAfter(book: MoneyBook, event: MoneyEvent): MoneyBook {
  const known = outcomesOf(book);
  const after = known.get(event) ?? applyExpenseCommand(book, event);
  known.set(event, after);
  return after;
}

const outcomesOf = rememberFrozen((_book: MoneyBook) => new WeakMap<MoneyEvent, MoneyBook>());
