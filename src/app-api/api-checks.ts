import { isUuid } from "../basics/identifiers";
import { isRecord, type UnknownRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { requireTeam } from "./team-error";

/** The highest version that a write may expect: the one it makes must still be a 32-bit number. */
export const HIGHEST_VERSION = 2_147_483_646;

// The checks of the app API's messages. Each refuses with `TeamError` "invalid_request".

export function parseRecord(value: unknown): UnknownRecord {
  requireTeam(isRecord(value));
  return value;
}

/** Refuses a record with a key that isn't listed. A listed key may be missing here. */
export function requireKnownKeys(record: UnknownRecord, keys: readonly string[]): void {
  requireTeam(Object.keys(record).every((key) => keys.includes(key)));
}

/** The id in lower case. */
export function parseUuid(value: unknown): string {
  requireTeam(isUuid(value));
  return value.toLowerCase();
}

export function parseVersion(value: unknown): number {
  requireTeam(isWhole(value, 1, HIGHEST_VERSION));
  return value;
}

/** A text that can be read as a time. It is only shown and compared, so it stays as it was received. */
export function parseTime(value: unknown): string {
  requireTeam(typeof value === "string" && !Number.isNaN(Date.parse(value)));
  return value;
}

export function parseOneOf<Choice extends string>(value: unknown, choices: readonly Choice[]): Choice {
  requireTeam(choices.includes(value as Choice));
  return value as Choice;
}
