import {
  parseOneOf,
  parseRecord,
  parseTime,
  parseUuid,
  parseVersion,
  requireKnownKeys,
} from "../app-api/api-checks";
import { companyPath } from "../app-api/api-client";
import { requireTeam, TeamError } from "../app-api/team-error";
import { deepFreeze, type UnknownRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { companyName, normalizeContact, optionalName, personName } from "./team-names";
import { parseRows } from "./team-records";

/** The person whom a setup code is for: a driver by phone number, or an office member by e-mail address. */
export type SetupContact =
  | { readonly phone: string; readonly email?: undefined }
  | { readonly email: string; readonly phone?: undefined };

export type SetupCodeRecord = SetupContact & {
  readonly setupId: string;
  readonly version: number;
  readonly expiresAt: string;
  /** False when the server had received this same request before. The code is shown only in the first reply. */
  readonly created: boolean;
  readonly code?: string;
  readonly name?: string;
};

export type SetupListingRow = SetupContact & {
  readonly id: string;
  readonly state: "pending" | "locked" | "consumed" | "expired" | "revoked";
  readonly version: number;
  readonly expiresAt: string;
  readonly name?: string;
};

/** One kind of write: where it goes, how each key of its body is checked, and what its reply must hold. */
interface TeamWrite {
  /**
   * The whole path, with a "/" at its start, for a write about the user's own account. Otherwise what follows
   * the company's path.
   */
  path: string;
  /** The check of each key but `requestId`. For a missing key it gets undefined. */
  fields: Record<string, (value: unknown) => unknown>;
  parseReply(reply: UnknownRecord): unknown;
}

const BACKUP_CODES_IN_BATCH = 10;
/** Digits and capitals that are not mistaken for one another. */
const CODE_LETTER = "[0-9A-HJKMNP-TV-Z]";
const SETUP_CODE = new RegExp(`^${CODE_LETTER}{4}(-${CODE_LETTER}{4}){2}$`);
const BACKUP_CODE = new RegExp(`^${CODE_LETTER}{5}-${CODE_LETTER}{5}$`);

const setupToChange = { setupId: parseUuid, expectedVersion: parseVersion };

/** The twelve writes about a company's team and the user's own account. */
export const TEAM_WRITES = {
  accept_team_invitation: {
    path: "/v1/invitations/accept",
    fields: { secret: parseInvitationSecret },
    parseReply: (reply) => ({
      companyId: parseUuid(reply["companyId"]),
      role: parseOneOf(reply["role"], ["office", "driver"]),
    }),
  },
  issue_backup_codes: {
    path: "/v1/backup-codes",
    fields: {},
    parseReply: (reply) => ({
      batchId: parseUuid(reply["batchId"]),
      ...parseOnce(reply, "codes", parseBackupCodes),
    }),
  },
  use_backup_code: {
    path: "/v1/backup-codes/use",
    fields: { code: parseTyped(/^[A-Za-z0-9 -]{1,32}$/) },
    parseReply: (reply) => ({ status: parseOneOf(reply["status"], ["reset"]) }),
  },
  rename_company: {
    path: "setup",
    fields: { name: companyName, expectedVersion: parseVersion },
    parseReply: (reply) => ({
      companyId: parseUuid(reply["companyId"]),
      version: parseVersion(reply["version"]),
    }),
  },
  create_team_invitation: {
    path: "invitations",
    fields: {
      // Drivers are added by setup codes alone.
      role: (role: unknown) => parseOneOf(role, ["office"]),
      contact: parseOfficeContact,
      replaces: (id: unknown) => (id === undefined || id === null ? id : parseUuid(id)),
    },
    parseReply: (reply) => ({
      invitationId: parseUuid(reply["invitationId"]),
      ...parseOnce(reply, "secret", parseInvitationSecret),
    }),
  },
  revoke_team_invitation: {
    path: "invitations/revoke",
    fields: { invitationId: parseUuid },
    parseReply: (reply) => ({
      invitationId: parseUuid(reply["invitationId"]),
      state: parseOneOf(reply["state"], ["revoked"]),
    }),
  },
  create_driver_setup: {
    path: "driver-setups",
    fields: { phone: parseTyped(/^[A-Za-z0-9 +()-]{1,32}$/), name: parseNewName },
    parseReply: (reply) => parseSetupCode(reply, "phone"),
  },
  revoke_driver_setup: {
    path: "driver-setups/revoke",
    fields: setupToChange,
    parseReply: (reply) => ({
      setupId: parseUuid(reply["setupId"]),
      state: parseOneOf(reply["state"], ["revoked"]),
      version: parseVersion(reply["version"]),
    }),
  },
  replace_driver_setup: {
    path: "driver-setups/replace",
    fields: setupToChange,
    parseReply: (reply) => parseSetupCode(reply),
  },
  create_office_setup: {
    path: "office-setups",
    fields: { email: parseOfficeContact, name: parseNewName },
    parseReply: (reply) => parseSetupCode(reply, "email"),
  },
  reset_office_mfa: {
    path: "members/mfa-reset",
    fields: { userId: parseUuid },
    parseReply: (reply) => ({
      targetId: parseUuid(reply["targetId"]),
      factorsRemoved: parseCount(reply["factorsRemoved"]),
      sessionsEnded: parseCount(reply["sessionsEnded"]),
    }),
  },
  rename_member: {
    path: "members/name",
    fields: { userId: parseUuid, name: personName },
    parseReply: (reply) => ({ userId: parseUuid(reply["userId"]), name: personName(reply["name"]) }),
  },
} satisfies Record<string, TeamWrite>;

/** The name of a write. */
export type TeamWriteCommand = keyof typeof TEAM_WRITES;
export type TeamWriteReply<Kind extends TeamWriteCommand> = ReturnType<
  (typeof TEAM_WRITES)[Kind]["parseReply"]
>;
/** The body of a write: a new `requestId` for every attempt, and the values as they were typed. */
export type TeamWriteBody<Kind extends TeamWriteCommand> = { requestId: string } & MayBeLeftOut<
  Checked<(typeof TEAM_WRITES)[Kind]["fields"]>
>;
type Checked<Fields> = {
  [Key in keyof Fields]: Fields[Key] extends (value: unknown) => infer Value ? Value : never;
};
/** Makes those keys optional whose value may be undefined. */
type MayBeLeftOut<Body> = {
  [Key in keyof Body as undefined extends Body[Key] ? never : Key]: Body[Key];
} & { [Key in keyof Body as undefined extends Body[Key] ? Key : never]?: Body[Key] };

/** Checks a write as it will be sent. For a write about the user's own account, `companyId` isn't used. */
export function parseTeamWrite(kind: TeamWriteCommand, companyId: string | null, request: unknown) {
  requireTeam(Object.hasOwn(TEAM_WRITES, kind));
  const { path, fields }: TeamWrite = TEAM_WRITES[kind];
  const body = parseRecord(request);
  const requestId = parseUuid(body["requestId"]);
  const fullPath = path.startsWith("/") ? path : `${companyPath(companyId)}/${path}`;
  requireKnownKeys(body, ["requestId", ...Object.keys(fields)]);
  for (const [key, check] of Object.entries(fields)) check(body[key]);
  return { path: fullPath, requestId };
}

/** Checks the reply to a write, and copies only what it must hold. */
export function parseTeamReply<Kind extends TeamWriteCommand>(
  kind: Kind,
  reply: unknown,
): TeamWriteReply<Kind> {
  const record = parseRecord(reply);
  if (record["status"] === "forbidden") throw new TeamError("forbidden");
  return deepFreeze(TEAM_WRITES[kind].parseReply(record) as TeamWriteReply<Kind>);
}

/** The setups of a company's drivers ("phone") or of its office members ("email"). */
export function parseSetupListing(contact: "phone" | "email", reply: unknown): readonly SetupListingRow[] {
  const rows = parseRows(parseRecord(reply)["setups"]);
  // A replaced setup is left out, because the list also has the one that replaced it.
  const standing = rows.filter((row) => row["state"] !== "replaced");
  return deepFreeze(standing.map((row) => parseSetupRow(contact, row)));
}

function parseSetupRow(contact: "phone" | "email", row: UnknownRecord): SetupListingRow {
  return {
    id: parseUuid(row["id"]),
    ...parseSetupContact(row, contact),
    state: parseOneOf(row["state"], ["pending", "locked", "consumed", "expired", "revoked"]),
    version: parseVersion(row["version"]),
    expiresAt: parseTime(row["expiresAt"]),
    ...optionalName(row["name"]),
  };
}

function parseSetupCode(reply: UnknownRecord, contact?: "phone" | "email"): SetupCodeRecord {
  return {
    setupId: parseUuid(reply["setupId"]),
    ...parseSetupContact(reply, contact),
    version: parseVersion(reply["version"]),
    expiresAt: parseTime(reply["expiresAt"]),
    ...parseOnce(reply, "code", parseTyped(SETUP_CODE)),
    ...optionalName(reply["name"]),
  };
}

/** A Philippine mobile number or an e-mail address in its normal form, never both. */
function parseSetupContact({ phone, email }: UnknownRecord, expected?: "phone" | "email"): SetupContact {
  requireTeam((phone === undefined) !== (email === undefined));
  if (email === undefined) {
    requireTeam(expected !== "email" && typeof phone === "string" && /^\+639[0-9]{9}$/.test(phone));
    return { phone };
  }
  requireTeam(expected !== "phone" && parseOfficeContact(email) === email);
  return { email };
}

/** A code that the server shows only in the reply to the first request, when `created` is true. */
function parseOnce<Key extends string, Value>(
  reply: UnknownRecord,
  key: Key,
  parse: (value: unknown) => Value,
): { created: boolean } & { [Once in Key]?: Value } {
  const { created } = reply;
  requireTeam(typeof created === "boolean");
  return { created, ...(created && { [key]: parse(reply[key]) }) } as { created: boolean } & {
    [Once in Key]?: Value;
  };
}

function parseBackupCodes(codes: unknown): readonly string[] {
  requireTeam(Array.isArray(codes) && codes.length === BACKUP_CODES_IN_BATCH);
  return Array.from(codes, parseTyped(BACKUP_CODE));
}

function parseInvitationSecret(value: unknown): string {
  return parseTyped(/^[0-9a-f]{64}$/)(value);
}

function parseOfficeContact(value: unknown): string {
  requireTeam(typeof value === "string");
  return normalizeContact("office", value);
}

function parseNewName(value: unknown): string | undefined {
  return value === undefined ? undefined : personName(value);
}

function parseCount(value: unknown): number {
  requireTeam(isWhole(value, 0, Number.MAX_SAFE_INTEGER));
  return value;
}

/** A check of a text's form. */
function parseTyped(form: RegExp): (value: unknown) => string {
  return (value) => {
    requireTeam(typeof value === "string" && form.test(value));
    return value;
  };
}
