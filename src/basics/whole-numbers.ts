/** A whole number that JSON carries exactly, within both bounds. */
export function isWhole(value: unknown, least = -Infinity, most = Infinity): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least && (value as number) <= most;
}
