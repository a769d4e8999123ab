import { json, type Digest } from "../../field-protocol/checks";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { PILOT_FIELD_LIMITS, SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import { emptyHead } from "../../money-book/book/book-head";
import type { BookHead } from "../../money-book/book/book-state";
import type { FieldSql } from "../ports";
import { lockOf } from "../store/stored-rows";
import { plainRow, type BookRow, type PlainRow } from "./book-tables";
import type { RowReader } from "./row-reader";

/** Raised when the server begins to make rows in another way: it then refuses books with older rows. */
const PROJECTION_VERSION = 1;

export type LimitsName = "pilot" | "sample";

/** The name under which a book's limits stand in its head. A book that was filled under other limits is not read. */
export function limitsName(limits: FieldLimits): LimitsName {
  const text = json(limits);
  if (text === json(PILOT_FIELD_LIMITS)) return "pilot";
  if (text === json(SAMPLE_FIELD_LIMITS)) return "sample";
  throw new FieldError("unavailable");
}

/** Reads the head of a company's book. Over PostgreSQL this keeps others from writing to the book meanwhile. */
export async function readHead(tx: FieldSql, limits: LimitsName, reader: RowReader): Promise<BookHead> {
  const which = `AND limits=? AND projection_version=?${lockOf(tx)}`;
  const [row] = await reader.rows("heads", which, [limits, PROJECTION_VERSION]);
  ensure(row, "unavailable");
  return row.value;
}

/** Stores the first head of a book, which is empty or was a document until now. */
export async function insertHead(
  tx: FieldSql,
  companyId: string,
  limits: LimitsName,
  { revision, payload }: PlainRow,
  digest: Digest,
): Promise<void> {
  await tx.execute(
    "INSERT INTO field_financial_heads(company_id,limits,projection_version,revision,payload,sha256) VALUES (?,?,?,?,?,?)",
    [companyId, limits, PROJECTION_VERSION, revision, payload, await digest(payload)],
  );
}

export async function insertEmptyHead(
  tx: FieldSql,
  companyId: string,
  limits: LimitsName,
  digest: Digest,
): Promise<void> {
  await insertHead(tx, companyId, limits, plainRow(companyId, emptyHeadRow(companyId)), digest);
}

export function emptyHeadRow(companyId: string): BookRow<"heads"> {
  return { table: "heads", names: [], value: emptyHead(companyId), revision: 0, write: "new" };
}
