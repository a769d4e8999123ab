import { deepFreeze } from "../../basics/records";
import { ensure } from "../../field-protocol/field-error";
import type { BookLimits } from "../../money-book/book/limits";
import { stepBook } from "../../money-book/book/money-step";
import type { MoneyEvent } from "../../money-book/model/events";
import { emptyHeadRow } from "./book-head";
import { bookRows } from "./book-rows";
import { BOOK_TABLES, plainRow, rowKey, type BookRow, type BookTable, type PlainRow } from "./book-tables";
import { HEAD, LoadedBookState, loadPlanned, noAnswer, type Answers } from "./loaded-book-state";
import { stepPlan } from "./step-plan";

/** All rows of a book, by their names. */
export type ReplayedTables = Readonly<Record<BookTable, ReadonlyMap<string, PlainRow>>>;

/**
 * The rows of a book, made anew from its events. Each event goes the way that it went when it was
 * posted, from its plan to its rows, so that the same events give the same rows to the letter.
 */
export async function replayRows(
  companyId: string,
  events: readonly MoneyEvent[],
  limits: BookLimits,
): Promise<ReplayedTables> {
  const book = createMemoryRows(companyId);
  for (const event of events) {
    const state = new LoadedBookState(book.load([HEAD]));
    await loadPlanned(state, stepPlan(event), book.load);
    const changes = stepBook(state, event, limits);
    ensure(changes, "unavailable");
    for (const row of await bookRows(state, changes, book.load)) book.write(row);
  }
  return book.tables;
}

/** The name of a row among those of its table. */
export function nameOf(names: readonly string[]): string {
  return names.join("\0");
}

/** A book's rows in memory, under the keys that the tables have in a database. */
export function createMemoryRows(companyId: string) {
  const tables = Object.fromEntries(
    Object.keys(BOOK_TABLES).map((table) => [table, new Map<string, PlainRow>()]),
  ) as Record<BookTable, Map<string, PlainRow>>;
  const answers = new Map<string, unknown>();

  function write(row: BookRow): void {
    const { table, names } = row;
    const rows = tables[table];
    const name = nameOf(names);
    const earlier = rows.get(name);
    if (earlier && row.write === "first") return;
    ensure(
      row.write === "latest" || row.write === "first" || !earlier === (row.write === "new"),
      "unavailable",
    );

    const plain = plainRow(companyId, row);
    rows.set(name, plain);
    const key = rowKey(row);
    if (table === "links") {
      answers.set(key, Object.freeze([...((answers.get(key) as string[]) ?? []), names.at(-1)]));
    } else if (table !== "history") {
      // Parsed from the stored text, as a database would give it back.
      answers.set(key, (deepFreeze(JSON.parse(plain.payload)) as BookRow).value);
    }
  }

  write(emptyHeadRow(companyId));
  return {
    tables,
    write,
    load: (keys: readonly string[]): Answers =>
      keys.map((key) => [key, answers.get(key) ?? noAnswer(key)] as const),
  };
}
