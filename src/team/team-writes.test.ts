/*
 * Holds the checks of team writes, their replies, setup listings and whole teams to tables of
 * accepted and refused input. Nothing is sent: the parsers are called directly. Ids go in with
 * capital letters and are expected back in lower case, so a parser that merely passed them through
 * would fail. Most refusals start from a valid value and change one thing, which ties the failure
 * to that change.
 */
import { expect, test } from "vitest";
import { TeamError } from "../app-api/team-error";
import { parseTeamSnapshot } from "./team-records";
import { parseSetupListing, parseTeamReply, parseTeamWrite, type TeamWriteCommand } from "./team-writes";

const REFUSED = new TeamError("invalid_request");
const ID = "ABCDEF00-0000-4000-8000-000000000001";
const id = ID.toLowerCase();
/**
 * Comes to 64 characters, the exact length that the check wants. The table below also tries it in
 * capitals and one character short.
 */
const SECRET = "0f".repeat(32);

// A null path means that the write is refused. The typed codes and phone numbers are checked for
// length and permitted characters alone, so "+63 (917) 123-4567" passes with its brackets, while a
// dot or an underscore fails. A null `replaces` is accepted, but a null `name` is not, since only
// undefined counts as left out there. "toString" is found on every plain object, so it shows that
// the kind must be the table's own key.
test.each<[TeamWriteCommand, object, string | null]>([
  ["accept_team_invitation", { secret: SECRET }, "/v1/invitations/accept"],
  ["accept_team_invitation", { secret: SECRET.toUpperCase() }, null],
  ["accept_team_invitation", { secret: SECRET.slice(1) }, null],
  ["issue_backup_codes", {}, "/v1/backup-codes"],
  ["issue_backup_codes", { companyId: ID }, null],
  ["use_backup_code", { code: "abcde fghjk" }, "/v1/backup-codes/use"],
  ["use_backup_code", { code: "x".repeat(33) }, null],
  ["use_backup_code", { code: "abcde_fghjk" }, null],
  ["rename_company", { name: " North ", expectedVersion: 1 }, `/v1/companies/${id}/setup`],
  ["rename_company", { name: "North", expectedVersion: 1, companyId: ID }, null],
  ["create_team_invitation", { role: "office", contact: " A@B.ph " }, `/v1/companies/${id}/invitations`],
  ["create_team_invitation", { role: "office", contact: "a@b.ph", replaces: null }, expect.anything()],
  ["create_team_invitation", { role: "office", contact: "a@b.ph", replaces: "x" }, null],
  ["create_team_invitation", { role: "driver", contact: "+639171234567" }, null],
  ["create_driver_setup", { phone: "+63 (917) 123-4567" }, `/v1/companies/${id}/driver-setups`],
  ["create_driver_setup", { phone: "0917.123.4567" }, null],
  ["create_driver_setup", { phone: "09171234567", name: null }, null],
  ["create_office_setup", { email: " Ana@Haul.PH", name: "Ana" }, `/v1/companies/${id}/office-setups`],
  ["rename_member", { userId: ID, name: "Ana" }, `/v1/companies/${id}/members/name`],
  ["rename_member", { userId: ID }, null],
  ["toString" as TeamWriteCommand, {}, null],
])("%s with %j goes to %s", (kind, body, path) => {
  const check = () => parseTeamWrite(kind, ID, { requestId: ID, ...body });
  if (path === null) expect(check).toThrow(REFUSED);
  else expect(check()).toEqual({ path, requestId: id });
});

test("every write needs its request id, and a company's write its company", () => {
  expect(() => parseTeamWrite("issue_backup_codes", null, {})).toThrow(REFUSED);
  // This path has no leading "/", so it needs the company's path, and "north" is no company id.
  // The same "north" does no harm in the next case, whose path is already whole.
  expect(() => parseTeamWrite("reset_office_mfa", "north", { requestId: ID, userId: ID })).toThrow(REFUSED);
  expect(parseTeamWrite("issue_backup_codes", "north", { requestId: ID })).toMatchObject({ requestId: id });
});

/**
 * With `created` false a reply needs no code, so rows that test codes override it.
 */
const setup = { setupId: ID, version: 1, expiresAt: "2027-01-04T00:00:00+08:00", created: false };
const phone = "+639171234567";
const email = "ana@haul.ph";
/**
 * The place runs from 0 to 9, which gives ten different codes of five characters, a hyphen and
 * five more.
 */
const backupCodes = Array.from({ length: 10 }, (_, place) => `0000${place}-ABCDE`);

test.each<[TeamWriteCommand, object, unknown]>([
  [
    "issue_backup_codes",
    { batchId: ID, created: true, codes: backupCodes },
    { batchId: id, created: true, codes: backupCodes },
  ],
  ["issue_backup_codes", { batchId: ID, created: true, codes: backupCodes.slice(1) }, REFUSED],
  [
    "issue_backup_codes",
    { batchId: ID, created: false, codes: backupCodes.slice(1) },
    { batchId: id, created: false },
  ],
  ["issue_backup_codes", { batchId: ID, created: "no" }, REFUSED],
  ["create_driver_setup", { ...setup, phone, extra: 1 }, { ...setup, setupId: id, phone }],
  ["create_driver_setup", { ...setup, email }, REFUSED],
  ["create_driver_setup", { ...setup, phone: "+63917123456" }, REFUSED],
  [
    "create_driver_setup",
    { ...setup, phone, created: true, code: "TRVK-3816-5274" },
    expect.objectContaining({ code: "TRVK-3816-5274" }),
  ],
  ["create_driver_setup", { ...setup, phone, created: true, code: "TRVL-3816-5274" }, REFUSED],
  ["create_driver_setup", { ...setup, phone, created: true, code: "trvk-3816-5274" }, REFUSED],
  ["create_driver_setup", { ...setup, phone, created: true }, REFUSED],
  ["create_office_setup", { ...setup, phone, email }, REFUSED],
  ["create_office_setup", { ...setup, email: "Ana@haul.ph" }, REFUSED],
  ["create_office_setup", { ...setup, email, expiresAt: "soon" }, REFUSED],
  ["replace_driver_setup", { ...setup, email, name: "Ana" }, { ...setup, setupId: id, email, name: "Ana" }],
  ["revoke_driver_setup", { setupId: ID, state: "pending", version: 2 }, REFUSED],
  ["reset_office_mfa", { targetId: ID, factorsRemoved: 0, sessionsEnded: -1 }, REFUSED],
  ["use_backup_code", { status: "reset" }, { status: "reset" }],
  ["use_backup_code", { status: "forbidden" }, new TeamError("forbidden")],
  ["rename_company", { status: "forbidden", companyId: ID, version: 2 }, new TeamError("forbidden")],
])("the reply to %s: %j", (kind, reply, result) => {
  if (result instanceof TeamError) expect(() => parseTeamReply(kind, reply)).toThrow(result);
  else expect(parseTeamReply(kind, reply)).toEqual(result);
});

test("a setup listing holds one sort of setup, without those that were replaced", () => {
  const row = { id: ID, phone, state: "pending", version: 1, expiresAt: setup.expiresAt };
  const list = (rows: unknown[]) => parseSetupListing("phone", { setups: rows });
  // Version 0 on the replaced row does no harm, because such rows are filtered out before their
  // fields are checked.
  expect(list([row, { ...row, state: "replaced", version: 0 }])).toEqual([{ ...row, id }]);
  // The limit counts rows before the filter, so 101 replaced ones are refused although none would
  // be listed.
  expect(() => list(Array.from({ length: 101 }, () => ({ ...row, state: "replaced" })))).toThrow(REFUSED);
  // Setting `phone` to undefined counts as leaving it out. The row then has one contact, and fails
  // for being the wrong sort, not for having two.
  expect(() => list([{ ...row, phone: undefined, email }])).toThrow(REFUSED);
  expect(() => list([{ ...row, state: "lost" }])).toThrow(REFUSED);
});

/**
 * The extra `plan` and `since`, the blanks and the capitals are there to be dropped or normalized.
 */
const team = (overrides: object = {}) => ({
  company: { id: ID, name: " North ", version: 3, plan: "free" },
  members: [{ userId: ID, role: "owner", status: "active", since: 2020 }],
  invitations: [
    { id: ID, role: "office", contact: " A@B.ph ", state: "pending", expiresAt: setup.expiresAt },
  ],
  ...overrides,
});

test("a team is read whole, or not at all", () => {
  expect(parseTeamSnapshot(team())).toEqual({
    company: { id, name: "North", version: 3 },
    members: [{ userId: id, role: "owner", status: "active" }],
    invitations: [{ id, role: "office", contact: "a@b.ph", state: "pending", expiresAt: setup.expiresAt }],
  });
  const [member] = team().members;
  const [invitation] = team().invitations;
  // Each fault replaces one whole list and leaves the rest valid. Null is not taken for an empty
  // list, and the phone number fails because the invitation is for an office member.
  for (const fault of [
    { members: Array(101).fill(member) },
    { members: [{ ...member, status: "removed" }] },
    { members: null },
    { invitations: [{ ...invitation, role: "owner" }] },
    { invitations: [{ ...invitation, contact: phone }] },
  ])
    expect(() => parseTeamSnapshot(team(fault))).toThrow(REFUSED);
});
