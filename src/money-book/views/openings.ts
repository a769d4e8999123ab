import { memoryOf } from "../book/memory-book";
import type { MoneyBook } from "../book/money-book";
import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type { OpeningSource } from "../model/records";
import { openingSourceOn } from "../receipts/opening-parts";

/** The opening balances of a book, in posting order. */
export function openingEvents(book: MoneyBook): readonly MoneyEvent<RecordOpening>[] {
  return memoryOf(book).openings();
}

/** The part of an opening balance that stands under this id, if there is one. */
export function openingSource(book: MoneyBook, id: unknown): OpeningSource | null {
  return openingSourceOn(memoryOf(book), id);
}
