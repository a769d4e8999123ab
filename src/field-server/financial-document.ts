import { deepFreeze, isRecord } from "../basics/records";
import { financialSource, matchAdmission, type AdmissionLink } from "../field-protocol/admission";
import type { Digest } from "../field-protocol/checks";
import { ensure } from "../field-protocol/field-error";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../field-protocol/limits";
import type { FieldState } from "../field-protocol/state";
import { memoryOf } from "../money-book/book/memory-book";
import type { MoneyBook } from "../money-book/book/money-book";
import { createBookDocuments } from "./book-documents";
import { requireUnusedDispatchId } from "./dispatch-receipts";
import { documentMoney } from "./document-money";
import { evidenceRows } from "./evidence-rows";
import { readFieldState } from "./field-state-rows";
import type {
  FieldFinancialSnapshot,
  FieldFinancialStorage,
  FieldSql,
  FieldStoreHooks,
  FieldTransactionRunner,
} from "./ports";
import { readFieldSetup } from "./setup-storage";
import { countRows, intact, requireInitialized, sealed, unsealed, type SealedRow } from "./stored-rows";

/** The money storage that keeps a company's book as one document, read and written whole. */
export function createFieldFinancialDocument(
  transaction: FieldTransactionRunner,
  digest: Digest,
  mayStart?: FieldStoreHooks["journals"],
  limits: FieldLimits = SAMPLE_FIELD_LIMITS,
): FieldFinancialStorage {
  const documents = createBookDocuments(digest, limits.book);

  async function readSnapshot(tx: FieldSql, companyId: string) {
    const state = await readFieldState(tx, companyId, digest);
    await requireInitialized(tx, "field_financial_initialization");
    const setup = await readFieldSetup(tx, companyId, digest);
    const book = await documents.read(tx, companyId);
    const links = await readLinks(tx, companyId);
    await intact(async () => {
      for (const link of links) await requireAdmission(state, book, link, digest);
    });
    ensure(claimsIn(book) === links.length, "unavailable");
    const money = documentMoney(book, links);
    const snapshot = { state, setup, book, links, money, evidence: evidenceRows(tx, companyId) };
    return snapshot satisfies FieldFinancialSnapshot;
  }

  async function readLinks(tx: FieldSql, companyId: string): Promise<readonly AdmissionLink[]> {
    const rows = await tx.queryAll<SealedRow & { source_id: string; book_id: string }>(
      "SELECT source_id,book_id,payload,sha256 FROM field_financial_admissions WHERE company_id=? ORDER BY rowid LIMIT ?",
      [companyId, limits.admissions + 1],
    );
    ensure(rows.length <= limits.admissions, "unavailable");
    const links: unknown[] = [];
    for (const row of rows) {
      const link = await unsealed(row, digest);
      ensure(
        isRecord(link) && link["sourceId"] === row.source_id && link["bookId"] === row.book_id,
        "unavailable",
      );
      links.push(link);
    }
    return deepFreeze(links) as readonly AdmissionLink[];
  }

  async function insertLink(tx: FieldSql, link: AdmissionLink) {
    const { payload, sha256 } = await sealed(link, digest);
    await tx.execute(
      "INSERT INTO field_financial_admissions(company_id,source_id,book_id,payload,sha256) VALUES (?,?,?,?,?)",
      [link.companyId, link.sourceId, link.bookId, payload, sha256],
    );
  }

  return {
    initialize: (companyIds) =>
      transaction(async (tx) => {
        const markers = await countRows(tx, "field_financial_initialization");
        const books = await countRows(tx, "field_financial_books");
        if (markers === 1) {
          ensure(books === companyIds.length, "unavailable");
          for (const companyId of companyIds) await readSnapshot(tx, companyId);
          return;
        }
        const admissions = await countRows(tx, "field_financial_admissions");
        ensure(markers + books + admissions === 0, "unavailable");
        await mayStart?.(tx);
        await requireInitialized(tx, "field_initialization");
        for (const companyId of companyIds) await documents.insertEmpty(tx, companyId);
        await tx.execute("INSERT INTO field_financial_initialization(id) VALUES (1)");
      }),

    transaction: (companyId, body, check) =>
      transaction(async (tx) => {
        await check();
        const snapshot = await readSnapshot(tx, companyId);
        await check();
        const { result, event, link } = await body(snapshot);
        await check();
        if (event) {
          const { state, book, links } = snapshot;
          const next = await documents.after(book, event);
          // A claim without its link, or a link without its claim, would close the book for good.
          ensure(claimsIn(next.book) === links.length + (link ? 1 : 0), "conflict");
          if (link) {
            ensure(links.length < limits.admissions, "unavailable");
            ensure(link.bookId === event.command.requestId, "conflict");
            await requireAdmission(state, next.book, link, digest);
          } else {
            await requireUnusedDispatchId(tx, companyId, event.command.requestId);
          }
          await check();
          await documents.replace(tx, book, next);
          if (link) await insertLink(tx, link);
        } else {
          ensure(!link, "conflict");
        }
        await check();
        return result;
      }),

    async requireUnusedId(tx, companyId, requestId) {
      const book = await documents.read(tx, companyId);
      ensure(!memoryOf(book).event(requestId), "conflict");
    },
  };
}

/** Requires that a driver's claim stands in the book as the link says, and is still what the driver sent. */
async function requireAdmission(
  state: FieldState,
  book: MoneyBook,
  link: AdmissionLink,
  digest: Digest,
): Promise<void> {
  matchAdmission(link, await financialSource(state, link.sourceId, digest));
  const event = memoryOf(book).event(link.bookId)?.event;
  ensure(
    event?.actor.userId === link.authorId &&
      event.at === link.admittedAt &&
      event.command.kind === (link.kind === "expense" ? "submit" : "submit-collection"),
    "conflict",
  );
}

function claimsIn(book: MoneyBook): number {
  const { counts } = memoryOf(book).head();
  return (counts.submit ?? 0) + (counts["submit-collection"] ?? 0);
}
