import { seenToTimes } from "../../field-protocol/changed-reports";
import { isReportedAgain } from "../../field-protocol/refused-payments";
import type { FieldClaimRow, FieldState } from "../../field-protocol/state";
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

/** Whether a refused payment needs nothing more: its driver has reported it again, or the office has seen to it. */
export function isSettledOtherwise(state: FieldState, row: FieldClaimRow): boolean {
  if (seenToTimes(state).has(row.claim.sourceId)) return true;
  const downloads = new Map(state.downloads.map((download) => [download.receiptId, download]));
  const reportOf = (one: FieldClaimRow) => ({ ...one, download: downloads.get(one.claim.downloadId)! });
  const later = state.claims.slice(state.claims.indexOf(row) + 1);
  return later.some((other) => isReportedAgain(reportOf(row), reportOf(other)));
}
