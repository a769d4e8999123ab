const IDENTIFIER = /^[A-Za-z0-9_-]{1,100}$/;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The one rule for ids of companies, members, trips, requests and records. */
export function isIdentifier(value: unknown): value is string {
  return typeof value === "string" && IDENTIFIER.test(value);
}

/** Letters in either case; the version digits are not looked at. */
export function isUuid(value: unknown): value is string {
  return typeof value === "string" && UUID.test(value);
}
