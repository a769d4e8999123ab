import { memoryOf } from "../memory-book";
import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { OpeningSource } from "../model/records";
import type { MoneyBook } from "../money-book";
import { openingSourceOn } from "../opening-sources";

/** The opening balances of a book, in posting order. */
export function openingEvents(book: MoneyBook): readonly MoneyEvent<RecordOpening>[] {
  return memoryOf(book).openings();
}

/** The part of an opening balance that stands under this id, if there is one. */
export function openingSource(book: MoneyBook, id: unknown): OpeningSource | null {
  return openingSourceOn(memoryOf(book), id);
}
