/*
 * Writes a step's rows to their tables, each row with its revision, payload and digest. Rows are
 * grouped by table and kind of write: changed rows are updated one by one, all others are inserted
 * in batches. A changed head row must still have the revision before the new one, and a failed
 * check throws, so the caller's transaction has to cover the whole step.
 */
import { groupedBy } from "../../basics/grouped";
import { together } from "../../basics/together";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { SqlValue } from "../../platform/ports";
import type { FieldSql } from "../ports";
import { BOOK_TABLES, plainRow, type BookRow, type BookTable, type PlainRow } from "./book-tables";
import { MOST_ROWS } from "./row-reader";

/** Stores all rows of one step, or none when the book has changed since it was read. */
export async function writeRows(
  tx: FieldSql,
  companyId: string,
  rows: readonly BookRow[],
  digest: Digest,
): Promise<void> {
  // Table and kind of write are both in the key, so the first row of a group can speak for all of
  // it.
  const groups = groupedBy(rows, ({ table, write }) => `${table} ${write}`);
  await together(
    [...groups.values()].flatMap((group) => {
      const { table, write } = group[0]!;
      const plain = group.map((row) => plainRow(companyId, row));
      return write === "changed"
        ? plain.map((row) => changeRow(tx, companyId, table, row, digest))
        : [insertRows(tx, companyId, table, plain, digest, write)];
    }),
  );
}

export async function insertRows(
  tx: FieldSql,
  companyId: string,
  table: BookTable,
  rows: readonly PlainRow[],
  digest: Digest,
  write: Exclude<BookRow["write"], "changed"> = "new",
): Promise<void> {
  const { names, facts } = BOOK_TABLES[table];
  const columns = ["company_id", ...names, ...Object.keys(facts), "revision", "payload", "sha256"];
  const place = `(${columns.map(() => "?").join()})`;
  // "new" lets a duplicate fail, "first" keeps the row already stored, and "latest" replaces its
  // revision, payload and digest but leaves the fact columns as they were.
  const onConflict = {
    new: "",
    first: " ON CONFLICT DO NOTHING",
    latest: ` ON CONFLICT (company_id,${names.join()}) DO UPDATE SET revision=excluded.revision,payload=excluded.payload,sha256=excluded.sha256`,
  };
  // One statement takes at most MOST_ROWS rows; an empty list runs none.
  for (let from = 0; from < rows.length; from += MOST_ROWS) {
    const part = rows.slice(from, from + MOST_ROWS);
    const parameters: SqlValue[] = [];
    for (const row of part) {
      parameters.push(companyId, ...row.names, ...row.facts, ...(await contentOf(row, digest)));
    }
    await tx.execute(
      `INSERT INTO field_financial_${table}(${columns.join()}) VALUES ${part.map(() => place).join()}${onConflict[write]}`,
      parameters,
    );
  }
}

async function changeRow(
  tx: FieldSql,
  companyId: string,
  table: BookTable,
  row: PlainRow,
  digest: Digest,
): Promise<void> {
  const { names, facts } = BOOK_TABLES[table];
  // The head must still have the revision that the step began with.
  const isHead = table === "heads";
  // Names and facts are conditions here and are never set, so a row whose facts differ is not
  // found. A head going to revision 8 is looked for at revision 7.
  const conditions = ["company_id", ...names, ...Object.keys(facts), ...(isHead ? ["revision"] : [])];
  const { changes } = await tx.execute(
    `UPDATE field_financial_${table} SET revision=?,payload=?,sha256=? WHERE ${conditions.join("=? AND ")}=?`,
    [
      ...(await contentOf(row, digest)),
      companyId,
      ...row.names,
      ...row.facts,
      ...(isHead ? [row.revision - 1] : []),
    ],
  );
  ensure(changes === 1, isHead ? "conflict" : "unavailable");
}

/**
 * The order matches the last three insert columns and the SET list of the update.
 */
async function contentOf({ revision, payload }: PlainRow, digest: Digest): Promise<SqlValue[]> {
  return [revision, payload, await digest(payload)];
}
