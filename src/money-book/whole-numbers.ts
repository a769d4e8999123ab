/** A whole number that JSON carries exactly, and that is no smaller than the least one. */
export function isWhole(value: unknown, least = -Infinity): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least;
}
