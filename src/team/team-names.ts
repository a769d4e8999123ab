import { requireTeam } from "../app-api/team-error";

// The checks of names, e-mail addresses and phone numbers, typed by a user or sent by the app API. Each
// refuses with `TeamError` "invalid_request".

const LONGEST_COMPANY_NAME = 120;
const LONGEST_PERSON_NAME = 60;
const LONGEST_CONTACT = 254;
/** Control characters and invisible marks. With them, two different names could look the same. */
const UNSEEN = /[\p{Cc}\u200B-\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/u;
const EMAIL = /^[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/;
const INTERNATIONAL_PHONE = /^\+[1-9][0-9]{7,14}$/;

/** What a member of each role is called. */
export const ROLE_NAMES = {
  owner: "Owner",
  office: "Office",
  driver: "Driver",
} as const;

/** The name without the blanks around it, which do not count. */
export function companyName(value: unknown): string {
  const name = typeof value === "string" ? value.trim() : "";
  requireTeam(name !== "" && name.length <= LONGEST_COMPANY_NAME);
  return name;
}

/** The name with single blanks between its words. */
export function personName(value: unknown): string {
  const name = typeof value === "string" ? value.replace(/\s+/g, " ").trim() : "";
  requireTeam(name !== "" && isPersonName(name));
  return name;
}

/** The `name` of a stored record, or nothing where it has none, to be spread into a new record. */
export function optionalName(name: unknown): { name?: string } {
  if (name === undefined) return {};
  requireTeam(typeof name === "string" && name !== "" && isPersonName(name));
  return { name };
}

/** Office members are known by their e-mail address, drivers by their phone number. */
export function normalizeContact(role: "office" | "driver", text: string): string {
  const contact = role === "office" ? text.trim().toLowerCase() : text.trim();
  // The length is checked first, so that the pattern never runs over a long text.
  requireTeam(contact.length <= LONGEST_CONTACT);
  requireTeam((role === "office" ? EMAIL : INTERNATIONAL_PHONE).test(contact));
  return contact;
}

function isPersonName(name: string): boolean {
  return Array.from(name).length <= LONGEST_PERSON_NAME && !UNSEEN.test(name);
}
