const IDENTIFIER = /^[A-Za-z0-9_-]{1,100}$/;
/** The pattern of a UUID, for whoever looks for one in a text. */
export const UUID_PATTERN = "[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}";
const UUID = new RegExp(`^${UUID_PATTERN}$`, "i");

/** The one rule for ids of companies, members, trips, requests and records. */
export function isIdentifier(value: unknown): value is string {
  return typeof value === "string" && IDENTIFIER.test(value);
}

/** Letters in either case; the version digits are not looked at. */
export function isUuid(value: unknown): value is string {
  return typeof value === "string" && UUID.test(value);
}
