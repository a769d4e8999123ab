/*
 * Starts and advances the running summary of a book. Each event is folded into a new head, while
 * the old head stays as it was; review and fuel facts go straight into the state that is passed
 * in. The caller must store the returned head itself, as nothing here does so. Expense and
 * collection totals and the receipt sum pass through unchanged.
 */
import type { BookJournalEntry } from "../model/events";
import type { BookHead, WritableBookState } from "./book-state";

export function emptyHead(companyId: string): BookHead {
  return {
    companyId,
    revision: 0,
    size: 0,
    maxAt: null,
    counts: {},
    expenses: 0,
    collections: 0,
    receiptTotal: 0,
    cutover: null,
  };
}

/**
 * Returns the head after one more event. Also writes what every book keeps of reviews and fuel changes,
 * whether it was loaded or has grown by commands.
 */
export function indexEvent(state: WritableBookState, entry: BookJournalEntry, head: BookHead): BookHead {
  const { command, at } = entry.event;
  const counts: { -readonly [Name in keyof BookHead["counts"]]: number } = {
    ...head.counts,
    [command.kind]: (head.counts[command.kind] ?? 0) + 1,
  };
  const owner = { id: command.requestId, index: entry.index };

  switch (command.kind) {
    case "record-driver-cash":
      // A cash event counts twice: an "advance" raises both "record-driver-cash" and
      // "cash:advance" by one.
      counts[`cash:${command.action}`] = (counts[`cash:${command.action}`] ?? 0) + 1;
      break;
    case "review-collection":
      if (typeof command.collectionId === "string") {
        state.setKey("collection-review", command.collectionId, owner);
      }
      break;
    case "review":
    case "allocate-fuel":
    case "reverse-fuel":
      if (typeof command.expenseId !== "string") break;
      // A rejection takes no approval key, but is still listed among the touches below.
      if (command.kind === "review" && command.decision === "approved") {
        state.setKey("expense-approval", command.expenseId, owner);
      }
      state.put("expense-touches", command.expenseId, [
        ...(state.entity("expense-touches", command.expenseId) ?? []),
        entry.index,
      ]);
      break;
  }

  // An event dated earlier than the head leaves maxAt alone, and later openings never move the
  // cutover.
  return {
    ...head,
    revision: head.revision + 1,
    size: head.size + 1,
    maxAt: head.maxAt === null || head.maxAt < at ? at : head.maxAt,
    counts,
    cutover:
      head.cutover ??
      (command.kind === "record-opening" ? { date: command.cutoverDate, index: entry.index } : null),
  };
}
