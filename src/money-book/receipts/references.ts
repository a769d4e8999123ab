import { isTextUpTo } from "../../basics/texts";
import { CostError } from "../cost-error";

export const LONGEST_REFERENCE = 60;
const REFERENCE = /^[A-Za-z0-9][A-Za-z0-9 /_-]{0,59}$/;

/** The form of references, the same for receipts, payments and openings. */
export function isReference(value: unknown): value is string {
  return isTextUpTo(value, LONGEST_REFERENCE) && REFERENCE.test(value.trim());
}

/** References with the same key are the same reference, however they were typed. */
export function receiptReferenceKey(reference: string): string {
  return reference.trim().replace(/ +/g, " ").toUpperCase();
}

/**
 * Refuses a reference that is taken. The user may not be allowed to see the record that has it, so the
 * sentence says how to go on.
 */
export function requireNewReference(
  isTaken: unknown,
  reference: string,
  refusal: string,
  next = "enter it with another reference",
): void {
  if (!isTaken) return;
  throw new CostError(
    refusal,
    `The reference “${reference}” belongs to an earlier record, and stays taken even if that was rejected. If this isn't recorded yet, ${next}.`,
    "reference",
  );
}

/** The status of a reported payment whose reference belongs to another record, so that the book will never take it. */
export const REFERENCE_USED = "reference_used";

export const REPORT_AGAIN = "have the driver report it again with another reference";
