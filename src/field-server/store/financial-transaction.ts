import { together } from "../../basics/together";
import { financialSource, matchAdmission, type AdmissionLink } from "../../field-protocol/admission";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { BookHead } from "../../money-book/book/book-state";
import type { MoneyEvent } from "../../money-book/model/events";
import type {
  FieldFinancialSnapshot,
  FieldFinancialStorage,
  FieldSql,
  FieldTransactionRunner,
} from "../ports";
import { insertAdmission, isAdmissionOf } from "./admission-rows";
import { requireUnusedDispatchId } from "./dispatch-receipts";

/** A company's money within one transaction, however it is stored. */
export interface OpenBook {
  snapshot: FieldFinancialSnapshot;
  head: Pick<BookHead, "counts">;
  /** Works out what the event changes, and returns what stores that. */
  post(event: MoneyEvent): Promise<() => Promise<void>>;
}

/** The one way in which a company's money is read and written. */
export function createFinancialTransaction(
  transaction: FieldTransactionRunner,
  open: (tx: FieldSql, companyId: string) => Promise<OpenBook>,
  mostAdmissions: number,
  digest: Digest,
): FieldFinancialStorage["transaction"] {
  /** A driver's claim without its link, or a link without its claim, would make the book unreadable for good. */
  async function requireFitting(
    tx: FieldSql,
    { snapshot, head }: OpenBook,
    event: MoneyEvent,
    link?: AdmissionLink,
  ) {
    const { state, money } = snapshot;
    const { kind, requestId } = event.command;
    ensure((kind === "submit" || kind === "submit-collection") === Boolean(link), "conflict");
    if (link) {
      ensure(claimsIn(head) < mostAdmissions, "unavailable");
      matchAdmission(link, await financialSource(state, link.sourceId, digest));
      ensure(isAdmissionOf(link, event), "conflict");
    } else {
      await requireUnusedDispatchId(tx, money.companyId, requestId);
    }
  }

  return (companyId, body, check) =>
    transaction(async (tx) => {
      await check();
      const book = await open(tx, companyId);
      await check();
      const { result, event, link } = await body(book.snapshot);
      await check();
      if (event) {
        const [, store] = await together([requireFitting(tx, book, event, link), book.post(event)]);
        await check();
        await together([store(), link && insertAdmission(tx, link, digest)]);
      } else {
        ensure(!link, "conflict");
      }
      await check();
      return result;
    });
}

/** How many of drivers' reports are in the book. */
export function claimsIn({ counts }: Pick<BookHead, "counts">): number {
  return (counts.submit ?? 0) + (counts["submit-collection"] ?? 0);
}
