import { isTextUpTo } from "../../basics/texts";
import { CostError } from "../cost-error";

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

/** Whose record a reference belongs to, the one who enters it may not see: they read how to go on. */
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

/** How a reported payment stands whose reference belongs to another record: the book will never take it. */
export const REFERENCE_USED = "reference_used";

export const REPORT_AGAIN = "have the driver report it again with another reference";
