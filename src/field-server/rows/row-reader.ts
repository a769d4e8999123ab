import { groupedBy } from "../../basics/grouped";
import { deepFreeze, isRecord } from "../../basics/records";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { SealedRow } from "../../field-protocol/sealed-row";
import type { SqlValue } from "../../platform/ports";
import type { FieldSql } from "../ports";
import { unsealed } from "../store/stored-rows";
import { BOOK_TABLES, rowKey, type BookRow, type BookTable } from "./book-tables";
import { noAnswer, type LoadRows } from "./loaded-book-state";

/** The most rows that one statement names, whether it reads or writes them. */
export const MOST_ROWS = 500;

type ReadRow<Table extends BookTable> = Pick<BookRow<Table>, "names" | "value" | "revision">;

/** Reads the rows of one company's book, and refuses whatever is not as it was written. */
export interface RowReader {
  /** Answers for the keys that a plan names, whatever their tables. */
  load: LoadRows;
  /** The rows of one table that `which` selects: the end of the SQL statement. */
  rows<Table extends BookTable>(
    table: Table,
    which: string,
    parameters?: readonly SqlValue[],
  ): Promise<ReadRow<Table>[]>;
}

type StoredRow = SealedRow & {
  revision: number;
  ordinal: number;
  name1: string;
  name2: string;
  name3: string;
};

export function createRowReader(tx: FieldSql, companyId: string, digest: Digest): RowReader {
  async function opened<Table extends BookTable>(table: Table, row: StoredRow): Promise<ReadRow<Table>> {
    const { name1, name2, name3, revision } = row;
    const names = [name1, name2, name3].slice(0, BOOK_TABLES[table].names.length);
    const payload = await unsealed(row, digest);
    ensure(
      isRecord(payload) &&
        payload["companyId"] === companyId &&
        payload["key"] === rowKey({ table, names }) &&
        payload["revision"] === revision &&
        payload["value"] !== undefined,
      "unavailable",
    );
    const value = deepFreeze(payload["value"]) as BookRow<Table>["value"];
    ensure(IS_IN_PLACE[table]?.(value, row, companyId) ?? true, "unavailable");
    return { names, value, revision };
  }

  return {
    async load(keys) {
      const answers = new Map<string, unknown>(keys.map((key) => [key, noAnswer(key)]));
      // PostgreSQL stores no text with this character, and a query that holds one fails.
      const possible = keys.filter((key) => !key.includes("\0"));
      for (let from = 0; from < possible.length; from += MOST_ROWS) {
        const { statement, parameters } = selectKeys(companyId, possible.slice(from, from + MOST_ROWS));
        for (const row of await tx.queryAll<StoredRow & { source: BookTable }>(statement, parameters)) {
          const { source: table } = row;
          const { names, value } = await opened(table, row);
          const key = rowKey({ table, names });
          // Children come in their order.
          const answer = table === "links" ? [...(answers.get(key) as string[]), row.name3] : value;
          answers.set(key, Object.freeze(answer));
        }
      }
      return answers;
    },

    async rows(table, which, parameters = []) {
      const statement = `${selectFrom(table)} ${which}`;
      const rows: ReadRow<typeof table>[] = [];
      for (const row of await tx.queryAll<StoredRow>(statement, [companyId, ...parameters])) {
        rows.push(await opened(table, row));
      }
      return rows;
    },
  };
}

/** Whether the value names the row that it was found in. */
const IS_IN_PLACE: {
  readonly [Table in BookTable]?: (
    value: BookRow<Table>["value"],
    row: StoredRow,
    companyId: string,
  ) => boolean;
} = {
  // Only the head names its company: all later reads take the company from there.
  heads: (head, row, companyId) =>
    head.companyId === companyId && head.revision === row.revision && head.size === row.revision,
  events: ({ index, event }, row) => event.command.requestId === row.name1 && index + 1 === row.revision,
  links: ({ id, ordinal }, row) => id === row.name3 && ordinal === row.ordinal,
  history: ({ id, ordinal }, row) => id === row.name3 && ordinal === row.ordinal,
};

/** The columns of every table under the same names, so that one statement can read from several. */
function selectFrom(table: BookTable): string {
  const { names, facts } = BOOK_TABLES[table];
  const named = [0, 1, 2].map((place) => `${names[place] ?? "''"} AS name${place + 1}`);
  const ordinal = "ordinal" in facts ? "ordinal" : "0 AS ordinal";
  return `SELECT '${table}' AS source,${named.join()},${ordinal},revision,payload,sha256 FROM field_financial_${table} WHERE company_id=?`;
}

const TABLES_BY_TAG = new Map(
  (Object.keys(BOOK_TABLES) as BookTable[]).map((table) => [BOOK_TABLES[table].tag, table]),
);

function selectKeys(companyId: string, keys: readonly string[]) {
  const parameters: string[] = [];
  const selects: string[] = [];
  for (const [tag, ofTable] of groupedBy(keys, (key) => key.slice(0, key.indexOf(":")))) {
    const table = TABLES_BY_TAG.get(tag);
    ensure(table, "unavailable");
    const named = BOOK_TABLES[table].names.slice(0, 2);
    const values = ofTable.map(() => `(${named.map(() => "?").join()})`);
    selects.push(`${selectFrom(table)} AND (${named.join()}) IN (VALUES ${values.join()})`);
    parameters.push(companyId, ...ofTable.flatMap((key) => namesIn(key, named.length)));
  }
  return { statement: `${selects.join(" UNION ALL ")} ORDER BY ordinal`, parameters };
}

/** A key ends in an id, which may hold colons of its own. */
function namesIn(key: string, count: number): string[] {
  const parts = key.split(":").slice(1);
  return [...parts.slice(0, count - 1), parts.slice(count - 1).join(":")];
}
