import { parsedJson } from "../../basics/json";
import type { Recheck } from "../../field-server/ports";
import { parseExpenseBook } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import { canonicalCopy, financialJson } from "../../money-book/canonical-json";
import { requireFinancial } from "../../money-book/financial-error";
import type { SqlConnection } from "../../platform/ports";
import { OPERATION_JOURNAL_SCHEMA } from "../../requests/sql-journals";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { LocalCompanies } from "./local-company";

/** The tables of one workspace, which become part of the statements: never names that came from outside. */
export interface BookTables {
  /** This table has one row, once every company has its book. */
  initialization: string;
  books: string;
}

export const localBooksSchema = ({ initialization, books }: BookTables) => `
  CREATE TABLE ${initialization} (id INTEGER PRIMARY KEY CHECK(id=1));
  CREATE TABLE ${books} (
    company_id TEXT PRIMARY KEY NOT NULL, revision INTEGER NOT NULL CHECK(revision>=0), payload TEXT NOT NULL
  );
  ${OPERATION_JOURNAL_SCHEMA}`;

/** What a step returns: the book with one more event, or null when nothing was added. */
interface BookStep<Result> {
  next: MoneyBook | null;
  result: Result;
}

/** The money books of a workspace's companies, beside the requests that its members keep. */
export interface LocalBooks {
  /** Gives every company the book that it begins with, once, and proves those that are there. */
  initialize(): Promise<void>;
  read(companyId: string): Promise<MoneyBook>;
  /** Runs the step, and then `check`, which can still throw before anything is committed. */
  transact<Result>(
    companyId: string,
    step: (book: MoneyBook) => Promise<BookStep<Result>>,
    check: Recheck,
  ): Promise<Result>;
}

type Reading = Pick<SqlConnection, "queryFirst">;

export function createLocalBooks(
  { open, transaction }: EncryptedDatabase,
  { initialization, books }: BookTables,
  companies: LocalCompanies,
): LocalBooks {
  const count = (table: string) => `(SELECT count(*) FROM ${table})`;

  async function readBook(connection: Reading, companyId: string): Promise<MoneyBook> {
    companies.of(companyId);
    const row = await connection.queryFirst<
      Record<"revision" | "markers" | "books", number> & { payload: string }
    >(
      `SELECT revision, payload, ${count(initialization)} AS markers, ${count(books)} AS books
       FROM ${books} WHERE company_id=?`,
      [companyId],
    );
    requireFinancial(row?.markers === 1 && row.books === companies.ids.length, "unavailable");
    const stored = parsedJson(row.payload);
    requireFinancial(stored !== undefined, "unavailable");
    const book = parseExpenseBook(stored, companyId);
    requireFinancial(book.revision === row.revision, "unavailable");
    return book;
  }

  return {
    initialize: () =>
      transaction(async (tx) => {
        const found = await tx.queryFirst<Record<"markers" | "books" | "journals", number>>(
          `SELECT ${count(initialization)} AS markers, ${count(books)} AS books,
             ${count("operation_client_journals")} AS journals`,
        );
        if (found?.markers === 1) {
          for (const id of companies.ids) await readBook(tx, id);
          return;
        }
        // Without that row, any book or request here is left over from books that were lost. New ones would hide that.
        requireFinancial(found && found.markers + found.books + found.journals === 0, "unavailable");
        for (const id of companies.ids) {
          const book = await companies.of(id).initialBook();
          await tx.execute(`INSERT INTO ${books}(company_id,revision,payload) VALUES (?,?,?)`, [
            id,
            book.revision,
            financialJson(book),
          ]);
        }
        await tx.execute(`INSERT INTO ${initialization}(id) VALUES (1)`);
      }),

    read: async (companyId) => readBook(await open(), companyId),

    transact: (companyId, step, check) =>
      transaction(async (tx) => {
        const current = await readBook(tx, companyId);
        const { next, result } = await step(current);
        if (next) {
          // Reads the book as the next reader will: if that failed only then, the book would be lost.
          const book = parseExpenseBook(canonicalCopy(next), companyId);
          requireFinancial(isOneEventAfter(book, current), "conflict");
          const { changes } = await tx.execute(
            `UPDATE ${books} SET revision=?, payload=? WHERE company_id=? AND revision=?`,
            [book.revision, financialJson(book), companyId, current.revision],
          );
          requireFinancial(changes === 1, "conflict");
        }
        await check();
        return result;
      }),
  };
}

function isOneEventAfter(book: MoneyBook, { revision, events }: MoneyBook): boolean {
  return book.revision === revision + 1 && financialJson(book.events.slice(0, -1)) === financialJson(events);
}
