import type { BookChangeSet, BookState } from "../../money-book/book/book-state";
import { Overlay } from "../../money-book/book/overlay";

/** The book after a step: the records that the step wrote, over what was loaded of the book before. */
export function afterStep(before: BookState, { events, entities }: BookChangeSet): BookState {
  const after = new Overlay(before);
  for (const entry of events) after.addEntry(entry);
  for (const [kind, id, record] of entities.values()) after.put(kind, id, record);
  return after;
}
