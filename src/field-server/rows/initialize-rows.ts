import type { Digest } from "../../field-protocol/checks";
import { ensure, FieldError } from "../../field-protocol/field-error";
import type { FieldLimits } from "../../field-protocol/limits";
import type { FieldSql, FieldStoreHooks, FieldTransactionRunner } from "../ports";
import { createBookDocuments } from "../store/book-documents";
import { readFieldState } from "../store/field-state-rows";
import { countRows, hasRowOf, requireInitialized } from "../store/stored-rows";
import { insertEmptyHead, insertHead, limitsName, readHead } from "./book-head";
import { BOOK_TABLES, type BookTable } from "./book-tables";
import { reconcileRows } from "./reconcile";
import { replayRows } from "./replay";
import { createRowReader } from "./row-reader";
import { insertRows } from "./write-rows";

interface RowStorage {
  limits: FieldLimits;
  digest: Digest;
  mayStart: FieldStoreHooks["journals"] | undefined;
}

/** Companies whose books were documents, and now are rows, or could not be made rows. */
export interface Conversion {
  converted: readonly string[];
  failed: readonly string[];
}

/**
 * Sets the money storage up, or finds it as it was left. A company whose book still is one document gets
 * rows in its place; one that cannot is left as it is, to be tried again.
 */
export async function initializeRows(
  transaction: FieldTransactionRunner,
  companyIds: readonly string[],
  storage: RowStorage,
): Promise<Conversion> {
  const documents = await transaction((tx) => startOrFind(tx, companyIds, storage));
  const converted: string[] = [];
  const failed: string[] = [];
  for (const companyId of documents) {
    try {
      if (await transaction((tx) => convert(tx, companyId, storage))) converted.push(companyId);
    } catch (error) {
      console.error("money book conversion refused", {
        marker: "M8A1_CONVERT",
        companyId,
        reason: reasonOf(error),
      });
      failed.push(companyId);
    }
  }
  return { converted, failed };
}

/** Returns the companies whose books are still documents. */
async function startOrFind(
  tx: FieldSql,
  companyIds: readonly string[],
  { limits, digest, mayStart }: RowStorage,
): Promise<readonly string[]> {
  const name = limitsName(limits);
  const markers = await countRows(tx, "field_financial_initialization");
  const present = await tx.queryAll<{ company_id: string }>(
    ["heads", "books", "admissions", "events"]
      .map((table) => `SELECT company_id FROM field_financial_${table}`)
      .join(" UNION "),
  );
  ensure(
    new Set(companyIds).size === companyIds.length &&
      present.every(({ company_id: companyId }) => companyIds.includes(companyId)),
    "unavailable",
  );

  if (markers === 0) {
    ensure(present.length === 0, "unavailable");
    await mayStart?.(tx);
    await requireInitialized(tx, "field_initialization");
    for (const companyId of companyIds) await insertEmptyHead(tx, companyId, name, digest);
    await tx.execute("INSERT INTO field_financial_initialization(id) VALUES (1)");
    return [];
  }

  const documents: string[] = [];
  for (const companyId of companyIds) {
    await readFieldState(tx, companyId, digest);
    if (await hasRowOf(tx, "field_financial_heads", companyId)) {
      await readHead(tx, name, createRowReader(tx, companyId, digest));
    } else {
      ensure(await hasRowOf(tx, "field_financial_books", companyId), "unavailable");
      documents.push(companyId);
    }
  }
  return documents;
}

/**
 * Gives a book its rows, and keeps them only if they say the same as its document. False when another server has
 * done it.
 */
async function convert(tx: FieldSql, companyId: string, { limits, digest }: RowStorage): Promise<boolean> {
  // This waits for whoever works on the company, over PostgreSQL too.
  await readFieldState(tx, companyId, digest);
  if (await hasRowOf(tx, "field_financial_heads", companyId)) return false;
  const book = await createBookDocuments(digest, limits.book).read(tx, companyId);
  const replayed = await replayRows(companyId, book.events, limits.book);
  for (const table of Object.keys(BOOK_TABLES) as BookTable[]) {
    const rows = [...replayed[table].values()];
    if (table === "heads") await insertHead(tx, companyId, limitsName(limits), rows[0]!, digest);
    else await insertRows(tx, companyId, table, rows, digest);
  }
  const { ok, problems } = await reconcileRows(tx, companyId, limits, digest);
  if (!ok) throw new Error(`reconciliation failed: ${problems.join("; ")}`);
  return true;
}

/** The reason for the log. Of a database's error only the code is told: its message can quote a row. */
function reasonOf(error: unknown): string {
  if (error instanceof FieldError) return `FieldError ${error.reason}`;
  if (!(error instanceof Error)) return "unknown";
  return `${error.name}: ${"code" in error ? String(error.code) : error.message}`;
}
