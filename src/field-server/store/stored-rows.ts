import type { Digest } from "../../field-protocol/checks";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { unseal, type SealedRow } from "../../field-protocol/sealed-row";
import type { FieldSql } from "../ports";

/** Reads a record back, if it still is the one that was stored. */
export const unsealed = (row: SealedRow, digest: Digest): Promise<unknown> =>
  intact(() => unseal(row, digest));

/** Runs a check of stored records. When it fails, that is the store's fault, and the caller hears "unavailable". */
export async function intact<Result>(test: () => Result | Promise<Result>): Promise<Result> {
  try {
    return await test();
  } catch {
    throw new FieldError("unavailable");
  }
}

/** Added to a query, locks the company's row until the transaction ends. The phone has one writer at a time anyway. */
export function lockOf(tx: FieldSql): string {
  return tx.dialect === "postgres" ? " FOR UPDATE" : "";
}

/** Tables with a single row, which says that the field work or the money books were set up. */
type MarkerTable = "field_initialization" | "field_financial_initialization";
type CompanyTable =
  | "field_server"
  | "field_setup_initialization"
  | "field_setup_records"
  | "field_dispatch_completed"
  | "field_financial_books"
  | "field_financial_admissions"
  | "field_financial_heads"
  | "field_financial_events";

export async function requireInitialized(tx: FieldSql, marker: MarkerTable): Promise<void> {
  ensure((await countRows(tx, marker)) === 1, "unavailable");
}

export async function countRows(tx: FieldSql, table: MarkerTable | CompanyTable): Promise<number> {
  const row = await tx.queryFirst<{ count: number }>(`SELECT count(*) AS count FROM ${table}`);
  return row!.count;
}

export async function hasRowOf(tx: FieldSql, table: CompanyTable, companyId: string): Promise<boolean> {
  return (await tx.queryFirst(`SELECT 1 FROM ${table} WHERE company_id=? LIMIT 1`, [companyId])) !== null;
}
