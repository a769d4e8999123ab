import type { BookHead, KeyRef } from "../../money-book/book/book-state";
import type { FinancialReadRow } from "../../money-book/messages/financial-read";
import type { BookJournalEntry } from "../../money-book/model/events";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import type { Summary } from "./summaries";

/** What the rows of each table hold. All other tables could be made anew from the events. */
interface RowValues {
  heads: BookHead;
  events: BookJournalEntry;
  entities: EntityValues[EntityKind];
  links: { id: string; ordinal: number };
  keys: KeyRef;
  history: { id: string; ordinal: number; row: FinancialReadRow };
  summaries: Summary;
}
export type BookTable = keyof RowValues;

interface TableShape<Value> {
  /** What the keys of its rows begin with. */
  tag: string;
  /** The columns that name a row within its company. Rows with the same first two share their key, and are read together. */
  names: readonly string[];
  /** The columns that repeat something of the value. */
  facts: Readonly<Record<string, (value: Value) => string | number>>;
}

/** In the order in which they are written, and compared. */
export const BOOK_TABLES: { readonly [Table in BookTable]: TableShape<RowValues[Table]> } = {
  heads: { tag: "head", names: [], facts: {} },
  events: {
    tag: "event",
    names: ["request_id"],
    facts: { kind: ({ event }) => event.command.kind, at: ({ event }) => event.at },
  },
  entities: { tag: "entity", names: ["kind", "id"], facts: {} },
  links: {
    tag: "children",
    names: ["kind", "parent_id", "child_id"],
    facts: { ordinal: ({ ordinal }) => ordinal },
  },
  keys: { tag: "key", names: ["namespace", "key"], facts: {} },
  history: {
    tag: "history",
    names: ["view", "subject_id", "row_id"],
    facts: { ordinal: ({ ordinal }) => ordinal },
  },
  summaries: { tag: "summary", names: ["view", "subject_id"], facts: {} },
};

/** A row as a step writes it. */
export interface BookRow<Table extends BookTable = BookTable> {
  table: Table;
  names: readonly string[];
  value: RowValues[Table];
  /** The revision of the book that the row was last written for. */
  revision: number;
  /**
   * "new": there must be no such row yet. "first": a row that is there stays. "latest": it is replaced. "changed":
   * it must be there, and is replaced.
   */
  write: "new" | "first" | "latest" | "changed";
}

/** The name of a row, or of several that belong together, in the plan of a read. */
export function rowKey({ table, names }: Pick<BookRow, "table" | "names">): string {
  return [BOOK_TABLES[table].tag, ...names.slice(0, 2)].join(":");
}

/** A row as it is stored, but for its company and its seal. */
export interface PlainRow extends Pick<BookRow, "names" | "revision"> {
  facts: readonly (string | number)[];
  /**
   * The value with its company and key, as JSON. Rows are compared by this text, so the order of its members
   * counts.
   */
  payload: string;
}

export function plainRow(companyId: string, row: BookRow): PlainRow {
  const { table, names, revision, value } = row;
  return {
    names,
    facts: Object.values(BOOK_TABLES[table].facts).map((factOf) => factOf(value as never)),
    revision,
    payload: JSON.stringify({ companyId, key: rowKey(row), revision, value }),
  };
}
