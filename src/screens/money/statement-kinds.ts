/*
 * Supplies the wording for statement records: a title for each kind and, for the few that are
 * easily misread, a note on what the record does not mean. Titles and notes go through the same
 * lookup, so an unlisted kind gets a general title and no note instead of an error.
 */
import type { StatementRow } from "../../money-book/views/statement-rows";

/**
 * Taken from the row type, so a kind added there fails type checking here until it has a label.
 */
type StatementKind = StatementRow["kind"];

/** What each record of a statement is called. */
export const statementKindLabels: Readonly<Record<StatementKind, string>> = {
  writeoff: "Receivable write-off",
  "writeoff-reversal": "Write-off reversal",
  opening: "Opening driver custody",
  "opening-debt": "Opening customer debt",
  "opening-deposit": "Historical cash deposit",
  "opening-credit": "Opening noncash credit",
  refund: "Verified customer refund",
  charge: "Trip charge",
  correction: "Charge adjustment",
  receipt: "Customer receipt",
  application: "Payment application",
  release: "Payment released",
  advance: "Cash advance",
  expense: "Verified expense payment",
  handover: "Cash handover",
  count: "Cash count observation",
  collection: "Verified cash collection",
};

const WRITE_OFF = "Receivable adjustment only. Not a collection, expense or change to trip revenue.";

/** Explains the kinds that are easily taken for something else. */
const NOTES: Readonly<Partial<Record<StatementKind, string>>> = {
  writeoff: WRITE_OFF,
  "writeoff-reversal": WRITE_OFF,
  refund: "Verified external money returned. Original receipt and charge due remain unchanged.",
  application: "Original applied amount. Later releases remain separate records.",
  release: "Available again for allocation. No refund or new receipt.",
};

/** A server may know more kinds than this build. */
export const statementKindTitle = (kind: string): string =>
  wordsOf(statementKindLabels, kind) ?? "Financial record";

export const statementKindNote = (kind: string): string | undefined => wordsOf(NOTES, kind);

/**
 * Only own keys count. A plain lookup would also find inherited members, so a kind of
 * "constructor" would give a function instead of words.
 */
const wordsOf = (words: Readonly<Record<string, string>>, kind: string) =>
  Object.hasOwn(words, kind) ? words[kind] : undefined;
