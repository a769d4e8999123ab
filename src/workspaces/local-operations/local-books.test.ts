/*
 * Runs the local money books on an in-memory phone store that can be killed and opened again. The
 * tests start the books, let them initialize, and then read, write or damage what is stored. Both
 * sample companies begin at revision 11, so one added event gives 12, and a refused or undone
 * write leaves 11. A restart is played by building new objects over the storage that outlived the
 * old ones.
 */
import { expect, test } from "vitest";
import { startEndingAfter } from "../../../test-support/phone/ended-run";
import { createMemoryStorage } from "../../../test-support/phone/storage";
import { applyExpenseCommand, parseExpenseBook } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { RecordDriverCash } from "../../money-book/model/commands";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import type { StoragePorts } from "../../storage/keyed-connection";
import { COMPANY_WORKSPACE_DATABASE, COMPANY_WORKSPACE_TABLES } from "../company-workspace/company-database";
import { workspaceCompanies } from "../sample-company/accounts";
import { companyFixtures } from "../sample-company/fixtures";
import { createLocalBooks } from "./local-books";

const [FIRST, SECOND] = workspaceCompanies.map(({ id }) => id) as [string, string];

/** The books of the sample companies, as one run of the app has them. */
function startBooks(storage: StoragePorts = createMemoryStorage()) {
  // Given a surviving store, this is a restart over old data. Without an argument the store is new
  // and belongs to this call alone.
  const database = createEncryptedDatabase(COMPANY_WORKSPACE_DATABASE, storage);
  const companies = { ids: [FIRST, SECOND], of: companyFixtures };
  return { database, books: createLocalBooks(database, COMPANY_WORKSPACE_TABLES, companies) };
}

/** The book after the owner has given the driver some more cash. */
function advance(book: MoneyBook): MoneyBook {
  const { owner, driver } = companyFixtures(book.companyId);
  // Request id and reference come from the revision, so advances in a row differ: a book at 11
  // gets `advance-11`, the next one `advance-12`.
  const command: RecordDriverCash = {
    kind: "record-driver-cash",
    requestId: `advance-${book.revision}`,
    expectedRevision: book.revision,
    driverId: driver.id,
    action: "advance",
    amountPesos: "100",
    occurredDate: "2027-01-04",
    reference: `CA ${book.revision}`,
    note: "For tolls",
    verified: true,
  };
  const event = { actor: owner, command, at: "2027-01-04T01:00:00.000Z", cashDriver: driver };
  return applyExpenseCommand(book, event);
}

const nothing = () => {};

test("a first start that ended at any moment is taken up again, and gives each company its book once", async () => {
  for (const end of ["killed", "disk full"] as const) {
    // `calls` grows by one each round until `startEndingAfter` resolves to false, so the number of
    // steps in a start need not be known here.
    for (let calls = 0, hasEnded = true; hasEnded; calls += 1) {
      const phone = createMemoryStorage();
      hasEnded = await startEndingAfter(calls, phone, end, (storage) =>
        startBooks(storage).books.initialize(),
      );
      const { books } = startBooks(await phone.afterKill());
      await books.initialize();
      // Whatever survived, the second start must either find the marker row and prove both books,
      // or find nothing and write them. Books without the marker row would be refused as
      // unavailable.
      expect([(await books.read(FIRST)).revision, (await books.read(SECOND)).revision]).toEqual([11, 11]);
    }
  }
});

test("what a company has done since is found again, and no other company has it", async () => {
  const phone = createMemoryStorage();
  const { books } = startBooks(phone);
  await books.initialize();
  await books.transact(FIRST, async (book) => ({ next: advance(book), result: null }), nothing);
  const next = startBooks(await phone.afterKill()).books;
  await next.initialize();
  expect([(await next.read(FIRST)).revision, (await next.read(SECOND)).revision]).toEqual([12, 11]);
  await expect(next.read("north")).rejects.toThrow("Unknown local company");
});

const { initialization, books: BOOKS } = COMPANY_WORKSPACE_TABLES;
// Each damage meets its own check. One missing book makes the count 1 instead of 2, and without
// any book the query finds no row. Without the marker row the leftovers add up to 2, not 0. A
// stored revision of 10 disagrees with the parsed 11, a cut payload is no longer JSON, and a lone
// request makes the sum 1.
test.each([
  ["a book is missing", `DELETE FROM ${BOOKS} WHERE company_id='${SECOND}'`],
  ["all books are missing", `DELETE FROM ${BOOKS}`],
  ["nothing says that all books are there", `DELETE FROM ${initialization}`],
  ["a book is of another revision", `UPDATE ${BOOKS} SET revision=10`],
  ["a book is cut off", `UPDATE ${BOOKS} SET payload=substr(payload, 1, 900)`],
  [
    "only requests are left",
    `DELETE FROM ${BOOKS}; DELETE FROM ${initialization}; INSERT INTO operation_client_journals VALUES ('a',1,'{}')`,
  ],
])("when %s, nothing is read, and nothing made anew over it", async (_case, damage) => {
  const { books, database } = startBooks();
  await books.initialize();
  const connection = await database.open();
  await connection.exec(damage);
  const rows = () => connection.queryAll(`SELECT * FROM ${BOOKS}`);
  // Whole rows are compared, so a repair or a replacement would show even where the number of rows
  // stayed the same.
  const before = await rows();
  await expect(books.initialize()).rejects.toThrow("unavailable");
  await expect(books.read(FIRST)).rejects.toThrow("unavailable");
  expect(await rows()).toEqual(before);
});

test("a database of a later app, or that holds something without a version, is left as it is", async () => {
  // SQLite reports `user_version` 0 where none was ever set, so 0 plays the database without a
  // version and 2 the later app.
  for (const version of [0, 2]) {
    const phone = createMemoryStorage();
    await (await startBooks(phone).database.open()).exec(`PRAGMA user_version=${version}`);
    const next = startBooks(await phone.afterKill());
    await expect(next.books.initialize()).rejects.toThrow(
      "Unsupported or incomplete company workspace storage. Preserve this installation.",
    );
  }
});

/** The same book with another first event, as if another app had written it. */
const rewritten = (book: MoneyBook): MoneyBook => {
  // The change goes into a copy, so the book that the transaction compares against keeps its own
  // past.
  const changed = canonicalCopy(book);
  changed.events[0]!.command = { ...changed.events[0]!.command, description: "Another toll" } as never;
  return parseExpenseBook(changed, book.companyId);
};
// From revision 11, two advances give 13 where 12 is due. The rewritten book does reach 12, but
// its events before the last differ from the stored ones. The unchanged book stays at 11: a step
// that adds nothing has to return null instead.
test.each([
  ["two events at once", (book: MoneyBook) => advance(advance(book))],
  ["another past", (book: MoneyBook) => advance(rewritten(book))],
  ["no new event", (book: MoneyBook) => book],
])("a book takes one event after the other: %s is a conflict", async (_case, change) => {
  const { books } = startBooks();
  await books.initialize();
  const writing = books.transact(FIRST, async (book) => ({ next: change(book), result: null }), nothing);
  await expect(writing).rejects.toThrow("conflict");
  expect((await books.read(FIRST)).revision).toBe(11);
});

test("the last look comes after the write, and takes it back", async () => {
  const { books } = startBooks();
  await books.initialize();
  const seen: string[] = [];
  const refuse = () => {
    seen.push("looked");
    throw new Error("signed out");
  };
  // With `advance` the update has already run when `refuse` throws, so the transaction must undo
  // it. With null nothing was written, yet the look still happens: two looks in all, and revision
  // 11.
  for (const next of [advance, () => null]) {
    const writing = books.transact(FIRST, async (book) => ({ next: next(book), result: null }), refuse);
    await expect(writing).rejects.toThrow("signed out");
  }
  expect([seen.length, (await books.read(FIRST)).revision]).toEqual([2, 11]);
});

test("writers who come at once follow each other", async () => {
  const { books } = startBooks();
  await books.initialize();
  const write = () =>
    books.transact(FIRST, async (book) => ({ next: advance(book), result: book.revision }), nothing);
  // Each result is the revision that its writer began from. Had two of them read the same book,
  // one would repeat a number or fail as a conflict.
  expect(await Promise.all([write(), write(), write()])).toEqual([11, 12, 13]);
});
