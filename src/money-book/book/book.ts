import { deepFreeze, isRecord } from "../../basics/records";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type { MoneyEvent } from "../model/events";
import { mostEvents, SAMPLE_BOOK_LIMITS, type BookLimits } from "./limits";
import { handOver, MemoryBookState, memoryOf } from "./memory-book";
import type { MoneyBook } from "./money-book";
import { stepBook, takeEvent } from "./money-step";

/**
 * Books that were checked event by event here, or made from such a book by a command. An equal copy isn't
 * among them.
 */
const validated = new WeakSet<MoneyBook>();

export function emptyExpenseBook(companyId: string): MoneyBook {
  expenseId(companyId);
  return markValidated(deepFreeze({ companyId, revision: 0, records: [], events: [] }));
}

/**
 * Rebuilds a stored book from its events. Each must pass every rule again, as the book stood then. The new
 * book keeps the very events that it is given, and freezes them.
 */
export function parseExpenseBook(
  value: unknown,
  companyId: string,
  limits: BookLimits = SAMPLE_BOOK_LIMITS,
): MoneyBook {
  requireCost(isRecord(value), "Invalid local expense history");
  const { events, revision } = value;
  requireCost(
    value["companyId"] === companyId &&
      Array.isArray(events) &&
      events.length <= mostEvents(limits) &&
      revision === events.length,
    "Invalid local expense history",
  );
  expenseId(companyId);

  const state = MemoryBookState.empty(companyId);
  for (const event of events as MoneyEvent[]) {
    requireCost(takeEvent(state, deepFreeze(event), limits), "Duplicate local expense event");
  }
  const book = state.book();
  handOver(null, book, state);
  return markValidated(book);
}

export function validatedBook(book: MoneyBook, companyId: string, limits?: BookLimits): MoneyBook {
  return validated.has(book) && book.companyId === companyId
    ? book
    : parseExpenseBook(book, companyId, limits);
}

/** The book after the command, or the very same book when it holds this request already. */
export function applyExpenseCommand(
  book: MoneyBook,
  event: MoneyEvent,
  limits: BookLimits = SAMPLE_BOOK_LIMITS,
): MoneyBook {
  const state = memoryOf(book);
  const changes = stepBook(state, event, limits);
  if (!changes) return book;
  state.commit(changes);
  const successor = state.book();
  handOver(book, successor, state);
  return validated.has(book) ? markValidated(successor) : successor;
}

/** Whether the book holds this request. Refuses one that reuses its id for something else. */
export function expenseReceipt(
  book: MoneyBook,
  event: MoneyEvent,
  limits: BookLimits = SAMPLE_BOOK_LIMITS,
): boolean {
  const state = memoryOf(book);
  if (!state.event(event.command.requestId)) return false;
  return stepBook(state, event, limits) === null;
}

function markValidated(book: MoneyBook): MoneyBook {
  validated.add(book);
  return book;
}
