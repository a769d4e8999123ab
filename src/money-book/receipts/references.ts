import { isTextUpTo } from "../../basics/texts";

export const LONGEST_REFERENCE = 60;
const REFERENCE = /^[A-Za-z0-9][A-Za-z0-9 /_-]{0,59}$/;

/** The rule for references of receipts, payments and openings; each family refuses in its own words. */
export function isReference(value: unknown): value is string {
  return isTextUpTo(value, LONGEST_REFERENCE) && REFERENCE.test(value.trim());
}

/** References with the same key are the same reference, however they were typed. */
export function receiptReferenceKey(reference: string): string {
  return reference.trim().replace(/ +/g, " ").toUpperCase();
}
