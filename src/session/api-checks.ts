import { isRecord, type UnknownRecord } from "../money-book/records";
import { isUuid, type CompanyRole } from "./access";
import { requireTeam } from "./team-error";

/** The highest version that a write may expect: the one it makes must still be a 32-bit number. */
export const HIGHEST_VERSION = 2_147_483_646;

const LONGEST_COMPANY_NAME = 120;
const LONGEST_PERSON_NAME = 60;
const LONGEST_CONTACT = 254;
/** Control characters and marks that cannot be seen: two names that look alike must be alike. */
const UNSEEN = /[\p{Cc}\u200B-\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/u;
const EMAIL = /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/;
const INTERNATIONAL_PHONE = /^\+[1-9][0-9]{7,14}$/;

// What the messages of the app API are checked with. Each refuses with `TeamError` "invalid_request".

export function parseRecord(value: unknown): UnknownRecord {
  requireTeam(isRecord(value));
  return value;
}

/** Refuses a key that is not listed. Whether a listed one may be missing is for its own check to say. */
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

/** The name without the blanks around it, which do not count. */
export function parseCompanyName(value: unknown): string {
  const name = typeof value === "string" ? value.trim() : "";
  requireTeam(name !== "" && name.length <= LONGEST_COMPANY_NAME);
  return name;
}

/** A name as somebody typed it, with single blanks between its words. */
export function parsePersonName(value: unknown): string {
  const name = typeof value === "string" ? value.replace(/\s+/g, " ").trim() : "";
  requireTeam(name !== "" && isPersonName(name));
  return name;
}

/** The `name` of a stored record, as it stands there: ready to be spread into a new one. */
export function parseStoredName(name: unknown): { name?: string } {
  if (name === undefined) return {};
  requireTeam(typeof name === "string" && name !== "" && isPersonName(name));
  return { name };
}

/** Office members are known by their e-mail address, drivers by their phone number. */
export function parseContact(role: CompanyRole, text: string): string {
  const contact = role === "office" ? text.trim().toLowerCase() : text.trim();
  // The length first: what it lets through is short enough for the pattern.
  requireTeam(contact.length <= LONGEST_CONTACT);
  requireTeam((role === "office" ? EMAIL : INTERNATIONAL_PHONE).test(contact));
  return contact;
}

/** A text that reads as a time. It is shown and compared, never stored, so it stays as it came. */
export function parseTime(value: unknown): string {
  requireTeam(typeof value === "string" && !Number.isNaN(Date.parse(value)));
  return value;
}

export function parseOneOf<Choice extends string>(value: unknown, choices: readonly Choice[]): Choice {
  requireTeam(choices.includes(value as Choice));
  return value as Choice;
}

export function isWhole(value: unknown, lowest: number, highest: number): value is number {
  return Number.isInteger(value) && (value as number) >= lowest && (value as number) <= highest;
}

function isPersonName(name: string): boolean {
  return Array.from(name).length <= LONGEST_PERSON_NAME && !UNSEEN.test(name);
}
