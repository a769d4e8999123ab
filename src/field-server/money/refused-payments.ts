import type { FieldState } from "../../field-protocol/state";
import type { BookState } from "../../money-book/book/book-state";
import { receiptReferenceKey } from "../../money-book/receipts/references";
import type { FieldMoneyPort } from "../ports";

const REFERENCE_KEYS = ["collection-ref", "receipt-ref"] as const;

/** Whether another record has this reference. The book then refuses a payment that it doesn't have yet. */
export function isReferenceUsed(book: Pick<BookState, "key">, reference: string): boolean {
  const wanted = receiptReferenceKey(reference);
  // A plan has to name both keys, so both are read in any case.
  return REFERENCE_KEYS.map((kind) => book.key(kind, wanted)).some((owner) => owner !== null);
}

/** The ids of the reported payments that the book refuses, of those that it doesn't have yet. */
export async function refusedPayments(
  { claims }: Pick<FieldState, "claims">,
  money: Pick<FieldMoneyPort, "state">,
  admitted: ReadonlySet<string>,
): Promise<readonly string[]> {
  const waiting = claims.flatMap(({ claim, receipt }) =>
    claim.kind === "collection" && receipt.review === "needs_review" && !admitted.has(claim.sourceId)
      ? [{ sourceId: claim.sourceId, reference: claim.payload.reference }]
      : [],
  );
  if (waiting.length === 0) return [];
  const book = await money.state((reads) => {
    for (const { reference } of waiting) isReferenceUsed(reads, reference);
  });
  return waiting.filter(({ reference }) => isReferenceUsed(book, reference)).map(({ sourceId }) => sourceId);
}
