/*
 * Stores each member's journal as a single row, in one table for operations and another for
 * financial requests. `createJournalRow` does the reading and the compare-and-set; this code gives
 * it the table, the member's key, the parser and the error texts. The tables must exist before the
 * first reading, so the database's owner has to run the exported schemas first.
 */
import { createJournalRow, type ConnectionSource, type JournalStore } from "../basics/journal-row";
import { parseFinancialJournal, type FinancialJournal } from "./financial-journal";
import { parseOperationJournal, type OperationJournal } from "./operation-journal";
import {
  retainedScopeKey,
  type RetainedJournal,
  type RetainedJournalStore,
  type RetainedScope,
} from "./retained-journal";

const OPERATION_TABLE = "operation_client_journals";
const FINANCIAL_TABLE = "financial_client_journals";
type JournalTable = typeof OPERATION_TABLE | typeof FINANCIAL_TABLE;

/**
 * Revision 0 belongs to the empty journal, which has no row, so the first write stores 1. Running
 * this twice on one database fails, because the table then exists.
 */
const schemaOf = (table: JournalTable) => `CREATE TABLE ${table} (
    scope_key TEXT PRIMARY KEY NOT NULL, revision INTEGER NOT NULL CHECK(revision > 0), payload TEXT NOT NULL
  );`;

export const OPERATION_JOURNAL_SCHEMA = schemaOf(OPERATION_TABLE);
export const FINANCIAL_JOURNAL_SCHEMA = schemaOf(FINANCIAL_TABLE);

/** The journal of one member as a row of its protocol's table. A member without a row has the empty one. */
export function sqlRetainedJournal<Receipt>(
  connection: ConnectionSource,
  scope: RetainedScope,
  table: JournalTable,
  parseJournal: (value: unknown, scope: RetainedScope) => RetainedJournal<Receipt>,
): RetainedJournalStore<Receipt> {
  // Types are gone at run time, and SQL can't take a table name as a bound parameter. Only the two
  // known names get through.
  if (table !== OPERATION_TABLE && table !== FINANCIAL_TABLE) throw new Error("Unknown retained journal");
  return createJournalRow(connection, {
    table,
    key: retainedScopeKey(scope),
    // Hands the scope on, so that the parser can hold the payload against the member whose row it
    // is.
    parse: (value) => parseJournal(value, scope),
    refusals: {
      mismatch: "Retained journal revision mismatch",
      notNext: "Invalid retained journal revision",
    },
  });
}

export function sqlOperationJournal(
  connection: ConnectionSource,
  scope: RetainedScope,
): JournalStore<OperationJournal> {
  return sqlRetainedJournal(connection, scope, OPERATION_TABLE, parseOperationJournal);
}

export function sqlFinancialJournal(
  connection: ConnectionSource,
  scope: RetainedScope,
): JournalStore<FinancialJournal> {
  return sqlRetainedJournal(connection, scope, FINANCIAL_TABLE, parseFinancialJournal);
}
