import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { seal, type SealedRow } from "../../field-protocol/sealed-row";
import { applyExpenseCommand, emptyExpenseBook, parseExpenseBook } from "../../money-book/book/book";
import type { BookLimits } from "../../money-book/book/limits";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { MoneyEvent } from "../../money-book/model/events";
import { domainStep } from "../domain-step";
import type { FieldSql } from "../ports";

/** A company's book with the text that its row holds. */
export interface BookDocument extends SealedRow {
  book: MoneyBook;
}

export interface BookDocuments {
  insertEmpty(tx: FieldSql, companyId: string): Promise<void>;
  read(tx: FieldSql, companyId: string): Promise<MoneyBook>;
  /** The document of the book with the event added. It was read back once, as a check. */
  after(book: MoneyBook, event: MoneyEvent): Promise<BookDocument>;
  replace(tx: FieldSql, current: MoneyBook, next: BookDocument): Promise<void>;
}

/** The table that holds each company's money book as one document. */
export function createBookDocuments(digest: Digest, limits: BookLimits): BookDocuments {
  /**
   * The last book that was read of each company, found again by its digest: making a book anew from all events of
   * its document takes long.
   */
  const lastByCompany = new Map<string, Pick<BookDocument, "sha256" | "book">>();

  function replayed({ payload, sha256 }: SealedRow, companyId: string): MoneyBook {
    const book = parseExpenseBook(JSON.parse(payload), companyId, limits);
    lastByCompany.set(companyId, { sha256, book });
    return book;
  }

  return {
    async insertEmpty(tx, companyId) {
      const { payload, sha256 } = await seal(emptyExpenseBook(companyId), digest);
      await tx.execute(
        "INSERT INTO field_financial_books(company_id,revision,payload,sha256) VALUES (?,0,?,?)",
        [companyId, payload, sha256],
      );
    },

    async read(tx, companyId) {
      const row = await tx.queryFirst<SealedRow & { revision: number }>(
        "SELECT revision,payload,sha256 FROM field_financial_books WHERE company_id=?",
        [companyId],
      );
      ensure(row && (await digest(row.payload)) === row.sha256, "unavailable");
      const last = lastByCompany.get(companyId);
      const book = last?.sha256 === row.sha256 ? last.book : replayed(row, companyId);
      ensure(book.revision === row.revision, "unavailable");
      return book;
    },

    async after(book, event) {
      const next = domainStep("conflict", event.command.kind, () => applyExpenseCommand(book, event, limits));
      // A request that the book holds already leaves it as it was.
      ensure(
        next.revision === book.revision + 1 && book.events.every((earlier, n) => next.events[n] === earlier),
        "conflict",
      );
      const row = await seal(next, digest);
      return { ...row, book: replayed(row, book.companyId) };
    },

    async replace(tx, { companyId, revision }, { book, payload, sha256 }) {
      const { changes } = await tx.execute(
        "UPDATE field_financial_books SET revision=?,payload=?,sha256=? WHERE company_id=? AND revision=?",
        [book.revision, payload, sha256, companyId, revision],
      );
      ensure(changes === 1, "conflict");
    },
  };
}
