/*
 * Stores a company's money as one document per company and offers it through the same transaction
 * as any other storage. Opening reads the field work, setup, book and admission links, tests them
 * against one another and yields a snapshot with a way to post. Posting computes the next document
 * from the one just read, and the shared transaction decides when it is stored. Starting either
 * tests the books that exist or, in a database without any, makes empty ones.
 */
import { financialSource, matchAdmission } from "../../field-protocol/admission";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import { memoryOf } from "../../money-book/book/memory-book";
import type { FieldFinancialStorage, FieldSql, FieldStoreHooks, FieldTransactionRunner } from "../ports";
import { isAdmissionOf, readAdmissions } from "./admission-rows";
import { createBookDocuments } from "./book-documents";
import { documentMoney } from "./document-money";
import { evidenceRows } from "./evidence-rows";
import { readFieldState } from "./field-state-rows";
import { claimsIn, createFinancialTransaction, type OpenBook } from "./financial-transaction";
import { readFieldSetup } from "./setup-storage";
import { countRows, intact, requireInitialized } from "./stored-rows";

/** The money storage that keeps a company's book as one document, read and written whole. */
export function createFieldFinancialDocument(
  transaction: FieldTransactionRunner,
  digest: Digest,
  mayStart?: FieldStoreHooks["journals"],
  limits: FieldLimits = SAMPLE_FIELD_LIMITS,
): FieldFinancialStorage {
  const documents = createBookDocuments(digest, limits.book);

  async function open(tx: FieldSql, companyId: string): Promise<OpenBook> {
    const state = await readFieldState(tx, companyId, digest);
    await requireInitialized(tx, "field_financial_initialization");
    const setup = await readFieldSetup(tx, companyId, digest);
    const book = await documents.read(tx, companyId);
    const links = await readAdmissions(tx, companyId, limits.admissions, digest);
    const records = memoryOf(book);
    const head = records.head();
    // One fuel claim and one collection in the book need exactly two links. Equal counts do not
    // show that the links are the right ones, so each is then matched with its report and with the
    // event under its book id.
    ensure(claimsIn(head) === links.length, "unavailable");
    await intact(async () => {
      for (const link of links) {
        matchAdmission(link, await financialSource(state, link.sourceId, digest));
        ensure(isAdmissionOf(link, records.event(link.bookId)?.event));
      }
    });
    return {
      head,
      snapshot: {
        state,
        setup,
        money: documentMoney(book, links),
        evidence: evidenceRows(tx, companyId),
      },
      // Nothing is written until the returned function runs, which leaves the caller room to check
      // the sign-in and the link first.
      async post(event) {
        const next = await documents.after(book, event);
        return () => documents.replace(tx, book, next);
      },
    };
  }

  return {
    initialize: (companyIds) =>
      transaction(async (tx) => {
        const markers = await countRows(tx, "field_financial_initialization");
        const books = await countRows(tx, "field_financial_books");
        // On a later start, one book per named company is not enough: opening each one also finds
        // a book that belongs to a company not named.
        if (markers === 1) {
          ensure(books === companyIds.length, "unavailable");
          for (const companyId of companyIds) await open(tx, companyId);
          return;
        }
        const admissions = await countRows(tx, "field_financial_admissions");
        // Counts cannot be negative, so a sum of zero means that all three tables are empty. Books
        // or admissions without the marker refuse the start.
        ensure(markers + books + admissions === 0, "unavailable");
        await mayStart?.(tx);
        await requireInitialized(tx, "field_initialization");
        for (const companyId of companyIds) await documents.insertEmpty(tx, companyId);
        await tx.execute("INSERT INTO field_financial_initialization(id) VALUES (1)");
      }),

    transaction: createFinancialTransaction(transaction, open, limits.admissions, digest),

    // Looks among all events of the book, office events and drivers' claims alike, within the
    // caller's transaction.
    async requireUnusedId(tx, companyId, requestId) {
      const book = await documents.read(tx, companyId);
      ensure(!memoryOf(book).event(requestId), "conflict");
    },
  };
}
