/*
 * Runs the SQL journals on a database in memory storage and checks what they accept, refuse and
 * keep apart. `openJournals` gives each test a new database with both tables, the journal under
 * test, and a direct connection for looking at its row or altering it. `journalAt` builds journals
 * that differ in revision and attempts, so that a test can tell whose write was kept.
 */
import { expect, test } from "vitest";
import { createMemoryStorage } from "../../test-support/phone/storage";
import { COMPANY, office, reviewExpense } from "../../test-support/records/money";
import { createEncryptedDatabase } from "../storage/encrypted-database";
import {
  emptyOperationJournal,
  parseOperationJournal,
  prepareOperationRequest,
  type OperationJournal,
} from "./operation-journal";
import {
  FINANCIAL_JOURNAL_SCHEMA,
  OPERATION_JOURNAL_SCHEMA,
  sqlFinancialJournal,
  sqlOperationJournal,
  sqlRetainedJournal,
} from "./sql-journals";

const scope = { companyId: COMPANY, userId: office.userId };

/** The journal at this revision, with a request that was sent `attempts` times. */
const journalAt = (revision: number, attempts = 1): OperationJournal => ({
  ...emptyOperationJournal(scope),
  revision,
  pending: {
    bytes: prepareOperationRequest({ protocol: 1, companyId: COMPANY, command: reviewExpense() }),
    status: "uncertain",
    attempts,
  },
});

async function openJournals() {
  const database = createEncryptedDatabase(
    {
      name: "pantrova-field-workspace.db",
      key: "key",
      label: "Field workspace",
      // Both tables are made in one call, which works because each schema text ends with its own
      // semicolon.
      initialize: (connection) => connection.exec(OPERATION_JOURNAL_SCHEMA + FINANCIAL_JOURNAL_SCHEMA),
    },
    createMemoryStorage(),
  );
  return { database, db: await database.open(), journal: sqlOperationJournal(database.open, scope) };
}

test("each write replaces the revision that its writer saw, and no other", async () => {
  const { database, journal } = await openJournals();
  expect(await journal.read()).toBeNull();
  expect(await journal.compareAndSet(0, journalAt(1))).toBe(true);
  // The row is at revision 1 by now, so a writer that saw 0 has lost. Its 2 attempts would show in
  // the next reading if it had been written.
  expect(await journal.compareAndSet(0, journalAt(1, 2))).toBe(false);
  expect(await journal.read()).toEqual(journalAt(1));

  // Both writers saw revision 1 and offer revision 2, each within its own transaction. The first
  // one, with 2 attempts, wins; the other finds revision 2 and gets false.
  const writes = [2, 3].map((attempts) =>
    database.transaction((connection) =>
      sqlOperationJournal(async () => connection, scope).compareAndSet(1, journalAt(2, attempts)),
    ),
  );
  expect(await Promise.all(writes)).toEqual([true, false]);
  expect(await journal.read()).toEqual(journalAt(2, 2));

  // Another user in the same table, and the same user in the other table: neither may see the row
  // written above.
  const others = [
    sqlOperationJournal(database.open, { ...scope, userId: "office-2" }),
    sqlFinancialJournal(database.open, scope),
  ];
  expect(await Promise.all(others.map((other) => other.read()))).toEqual([null, null]);
});

test("refuses to write what could not be read again", async () => {
  const { db, journal } = await openJournals();
  // The next revision must be the expected one plus 1, and the expected one a whole number from 0.
  // The first pair skips 4; the other two go up by 1 but start from a wrong number.
  for (const [expected, next] of [
    [3, 5],
    [-1, 0],
    [0.5, 1.5],
  ] as const) {
    await expect(journal.compareAndSet(expected, journalAt(next))).rejects.toThrow(
      "Invalid retained journal revision",
    );
  }
  // The step from 0 to 1 is right here, so it is the journal itself that is refused, for an
  // uncertain request with 0 attempts.
  await expect(journal.compareAndSet(0, journalAt(1, 0))).rejects.toThrow("unavailable");
  // Proves that the refused writes left no row behind.
  expect(await db.queryFirst("SELECT * FROM operation_client_journals")).toBeNull();

  // The cast gets past the type check to reach the check at run time. That one throws while the
  // journal is being made, before any query.
  const table = "reports" as "operation_client_journals";
  expect(() => sqlRetainedJournal(async () => db, scope, table, parseOperationJournal)).toThrow(
    "Unknown retained journal",
  );
});

test("refuses a row that was changed by other hands", async () => {
  const { db, journal } = await openJournals();
  await journal.compareAndSet(0, journalAt(1));
  // Changes the column alone. The payload still says 1, and the reading compares the two.
  await db.exec("UPDATE operation_client_journals SET revision = 2");
  await expect(journal.read()).rejects.toThrow("Retained journal revision mismatch");
  // Sets the column back to 1, so that the next refusal can come only from the altered payload.
  await db.exec(
    "UPDATE operation_client_journals SET revision = 1, payload = replace(payload, 'north', 'south')",
  );
  await expect(journal.read()).rejects.toThrow("unavailable");
});
