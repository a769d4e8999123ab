import type { BookChangeSet, BookState } from "../../money-book/book/book-state";
import { Overlay } from "../../money-book/book/overlay";

/** The book as a step leaves it, as far as the book before it can be read. */
export function afterStep(before: BookState, { events, entities }: BookChangeSet): BookState {
  const after = new Overlay(before);
  for (const entry of events) after.addEntry(entry);
  for (const [kind, id, record] of entities.values()) after.put(kind, id, record);
  return after;
}
