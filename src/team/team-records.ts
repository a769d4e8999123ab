/*
 * Turns an unchecked reply into a frozen team of company, members and invitations.
 * `parseTeamSnapshot` splits the reply, `parseRows` bounds each list, and one function for each
 * sort of row builds a new object from named keys, so other keys of the reply are dropped. Nothing
 * here catches an error, so a refusal in a single row reaches the caller in place of the team.
 */
import { parseOneOf, parseRecord, parseTime, parseUuid, parseVersion } from "../app-api/api-checks";
import { requireTeam } from "../app-api/team-error";
import { deepFreeze, type UnknownRecord } from "../basics/records";
import { companyName, normalizeContact, optionalName } from "./team-names";

export type CompanyRole = "owner" | "office" | "driver";

export interface TeamMember {
  readonly userId: string;
  readonly role: CompanyRole;
  readonly status: "active" | "suspended";
  /**
   * The key is absent for a member without a name. A null or empty name refuses the reply.
   */
  readonly name?: string;
}

export interface TeamInvitation {
  readonly id: string;
  readonly role: "office" | "driver";
  /** An e-mail address for office staff, a phone number for a driver. */
  readonly contact: string;
  readonly state: "pending" | "expired" | "revoked" | "accepted";
  readonly expiresAt: string;
}

export interface TeamSnapshot {
  readonly company: { readonly id: string; readonly name: string; readonly version: number };
  readonly members: readonly TeamMember[];
  readonly invitations: readonly TeamInvitation[];
}

/** A reply with a longer list than this is refused. */
export const MOST_ROWS = 100;

/** A company's team as the app API lists it. One fault refuses all of it. */
export function parseTeamSnapshot(reply: unknown): TeamSnapshot {
  const team = parseRecord(reply);
  const company = parseRecord(team["company"]);
  return deepFreeze({
    company: {
      id: parseUuid(company["id"]),
      name: companyName(company["name"]),
      version: parseVersion(company["version"]),
    },
    members: parseRows(team["members"]).map(parseMember),
    invitations: parseRows(team["invitations"]).map(parseInvitation),
  });
}

/** At most 100 records, each still to be checked. */
export function parseRows(rows: unknown): UnknownRecord[] {
  // The count is checked before a row is looked at: 100 rows pass and 101 are refused, not cut
  // short.
  requireTeam(Array.isArray(rows) && rows.length <= MOST_ROWS);
  return Array.from(rows, parseRecord);
}

function parseMember(member: UnknownRecord): TeamMember {
  return {
    userId: parseUuid(member["userId"]),
    role: parseOneOf(member["role"], ["owner", "office", "driver"]),
    status: parseOneOf(member["status"], ["active", "suspended"]),
    ...optionalName(member["name"]),
  };
}

function parseInvitation(invitation: UnknownRecord): TeamInvitation {
  const role = parseOneOf(invitation["role"], ["office", "driver"]);
  const contact = invitation["contact"];
  // `normalizeContact` trims at once, so without this a missing contact would fail with a
  // `TypeError` instead of a `TeamError`.
  requireTeam(typeof contact === "string");
  return {
    id: parseUuid(invitation["id"]),
    role,
    contact: normalizeContact(role, contact),
    state: parseOneOf(invitation["state"], ["pending", "expired", "revoked", "accepted"]),
    expiresAt: parseTime(invitation["expiresAt"]),
  };
}
