/*
 * Holds what each team write does to the in-memory company and account records, and builds the
 * owner's listings from them. The handlers check first and change afterwards, so a refusal by
 * their own checks leaves the records alone. Setups for drivers and office members share one route
 * through newSetup and changeableSetup, and their contact alone tells the two apart. Secrets and
 * codes go out in the reply, while invitations and accounts keep digests.
 */
import { randomUUID } from "node:crypto";
import { requireTeam } from "../src/app-api/team-error";
import { phMobile } from "../src/basics/ph-mobile";
import { MOST_DRIVERS } from "../src/money-book/model/snapshots";
import { normalizeContact, personName } from "../src/team/team-names";
import { MOST_ROWS, type TeamSnapshot } from "../src/team/team-records";
import type { TeamWriteBody, TeamWriteCommand } from "../src/team/team-writes";
import type { Accounts, SignIn } from "./accounts";
import { isPending, openSetup, shownState, type Company, type Setup } from "./companies";
import { digestOf, newCode, newSecret, typedCodeDigest } from "./secrets";

/**
 * Seven days in milliseconds, the unit of `now`.
 */
const INVITATION_MS = 7 * 86_400_000;
const BACKUP_CODES_IN_BATCH = 10;

export interface TeamWriteContext {
  signIn: SignIn;
  accounts: Accounts;
  companies: ReadonlyMap<string, Company>;
  now: number;
}
/**
 * These handlers get no company, because the user who calls them may not belong to one yet or acts
 * on their own sign-in.
 */
type OwnWrite = "accept_team_invitation" | "issue_backup_codes" | "use_backup_code";
/** What each write does. `company` is absent in writes about the user's own account. */
type TeamWriteHandlers = {
  [Kind in TeamWriteCommand]: (
    body: TeamWriteBody<Kind>,
    context: TeamWriteContext,
    company: Kind extends OwnWrite ? undefined : Company,
  ) => object;
};

export const teamWriteHandlers: TeamWriteHandlers = {
  accept_team_invitation({ secret }, { signIn, accounts, companies, now }) {
    const digest = digestOf(secret);
    // The invited user doesn't know the company's ID, so the digest of the secret is looked for in
    // every company.
    for (const company of companies.values()) {
      const invitation = company.invitations.find(({ secretDigest }) => secretDigest === digest);
      if (!invitation) continue;
      const { id, contact } = accounts.of(signIn);
      // Holding the secret is not enough: the signed-in account's contact must equal the invited
      // one, and the invitation must still be pending. Accepting it changes the state, so the same
      // secret can't be used again.
      requireTeam(isPending(invitation, now) && invitation.contact === contact, "forbidden");
      invitation.state = "accepted";
      company.members.set(id, { role: "office", status: "active" });
      return { companyId: company.id, role: "office" };
    }
    return { status: "forbidden" };
  },

  issue_backup_codes(_, { signIn, accounts }) {
    const codes = Array.from({ length: BACKUP_CODES_IN_BATCH }, () => newCode(2, 5));
    // The new set takes the place of the old one, so codes from an earlier batch stop working.
    // Only digests stay on the account.
    accounts.of(signIn).backupCodeDigests = new Set(codes.map(typedCodeDigest));
    return { batchId: randomUUID(), created: true, codes };
  },

  use_backup_code({ code }, { signIn, accounts }) {
    const account = accounts.of(signIn);
    // Set.delete reports whether the digest was there, so checking a code and using it up are a
    // single step. The same code entered again finds nothing and is refused.
    if (!account.backupCodeDigests.delete(typedCodeDigest(code))) return { status: "forbidden" };
    accounts.removeFactors(account);
    return { status: "reset" };
  },

  rename_company({ name, expectedVersion }, _, company) {
    // The caller must name the version it saw. Two renames that both expect version 3 can't both
    // win: the first makes it 4, and the second gets a conflict.
    requireTeam(company.version === expectedVersion, "conflict");
    company.name = name.trim();
    company.version += 1;
    return { companyId: company.id, version: company.version };
  },

  create_team_invitation({ contact, replaces }, { now }, company) {
    const replaced = company.invitations.find(({ id }) => id === replaces);
    // Without `replaces` this passes. With it, the named invitation has to exist and be pending,
    // and that is settled before anything is revoked.
    requireTeam(!replaces || (replaced && isPending(replaced, now)), "conflict");
    if (replaced) replaced.state = "revoked";
    const secret = newSecret();
    const invitation = {
      id: randomUUID(),
      contact: normalizeContact("office", contact),
      state: "pending" as const,
      expiresAt: now + INVITATION_MS,
      secretDigest: digestOf(secret),
    };
    // New invitations go to the end of the list, and teamSnapshot relies on that order.
    company.invitations.push(invitation);
    return { invitationId: invitation.id, created: true, secret };
  },

  revoke_team_invitation({ invitationId }, { now }, company) {
    const invitation = company.invitations.find(({ id }) => id === invitationId.toLowerCase());
    // An unknown invitation and one that is no longer pending get the same conflict.
    requireTeam(invitation && isPending(invitation, now), "conflict");
    invitation.state = "revoked";
    return { invitationId: invitation.id, state: "revoked" };
  },

  create_driver_setup({ phone, name }, { now }, company) {
    const contact = phMobile(phone);
    // A number that phMobile can't turn into a mobile contact stops here, before any setup is
    // made.
    requireTeam(contact);
    return newSetup(company, contact, name, now);
  },

  revoke_driver_setup(body, _, company) {
    const setup = changeableSetup(company, body);
    setup.state = "revoked";
    // The raised version makes a later write that still expects the old one fail in
    // changeableSetup.
    setup.version += 1;
    return { setupId: setup.id, state: "revoked", version: setup.version };
  },

  replace_driver_setup(body, { now }, company) {
    const setup = changeableSetup(company, body);
    // Contact and name are carried over from the old setup. Passing that setup along keeps it from
    // counting as a rival to its own replacement.
    return newSetup(company, setup.contact, setup.name, now, setup);
  },

  create_office_setup({ email, name }, { now }, company) {
    return newSetup(company, normalizeContact("office", email), name, now);
  },

  reset_office_mfa({ userId }, { accounts }, company) {
    const targetId = userId.toLowerCase();
    const member = company.members.get(targetId);
    const account = accounts.byId(targetId);
    // Only an active office member of this very company can be reset. An owner, a driver or a
    // stranger's account is refused, even if the account exists.
    requireTeam(account && member?.role === "office" && member.status === "active", "forbidden");
    return {
      targetId,
      factorsRemoved: accounts.removeFactors(account),
      sessionsEnded: accounts.endAll(account),
    };
  },

  rename_member({ userId, name }, _, company) {
    const member = company.members.get(userId.toLowerCase());
    requireTeam(member, "forbidden");
    // The reply shows the name as personName returns it, which may differ from what was typed.
    member.name = personName(name);
    return { userId, name: member.name };
  },
};

export function teamSnapshot(
  { id, name, version, members, invitations }: Company,
  now: number,
): TeamSnapshot {
  // Members are a Map from user ID to member, so the key is put back in as `userId`. Invitations
  // are cut to the last MOST_ROWS, which are the newest because they are appended. Their fields
  // are picked one by one, which keeps the secret's digest out of the reply.
  return {
    company: { id, name, version },
    members: Array.from(members, ([userId, member]) => ({ userId, ...member })),
    invitations: invitations.slice(-MOST_ROWS).map((invitation) => ({
      id: invitation.id,
      role: "office",
      contact: invitation.contact,
      state: shownState(invitation, now),
      expiresAt: new Date(invitation.expiresAt).toISOString(),
    })),
  };
}

/** The latest setups of drivers, whose contact is a phone number, or of office members. */
export function setupListing({ setups }: Company, kind: "phone" | "email", now: number) {
  // Filtering comes before the cut, so office setups never take up rows in the drivers' list, or
  // the other way round. The state is worked out for `now` instead of being copied from the
  // record.
  return setups
    .filter((setup) => contactKind(setup) === kind)
    .slice(0, MOST_ROWS)
    .map((setup) => ({
      ...shownSetup(setup),
      id: setup.id,
      state: shownState(setup, now),
    }));
}

/**
 * Opens a setup for a contact after checking that no other waits for it and, for a phone number,
 * that there is room for another driver. The reply carries the code to be handed on.
 */
function newSetup(
  company: Company,
  contact: string,
  name: string | undefined,
  now: number,
  replaced?: Setup,
) {
  // The setup being replaced is left out. Otherwise its own contact would cause a conflict, and it
  // would count twice towards the number of drivers.
  const waiting = company.setups.filter((setup) => setup !== replaced && isPending(setup, now));
  requireTeam(!waiting.some((setup) => setup.contact === contact), "conflict");
  if (contactKind({ contact }) === "phone") {
    const members = Array.from(company.members.values());
    const drivers = members.filter(({ role, status }) => role === "driver" && status === "active").length;
    const expected = waiting.filter((setup) => contactKind(setup) === "phone").length;
    // Waiting setups take up places as well, so they can't all be accepted and overshoot the
    // limit. With 7 active drivers and 2 waiting phone setups the sum is 9, and a new one is
    // opened only if MOST_DRIVERS is above 9.
    requireTeam(drivers + expected < MOST_DRIVERS, "conflict");
  }
  // This comes after the checks, so a conflict leaves the old setup in use.
  if (replaced) replaced.state = "replaced";
  const { setup, code } = openSetup(company, contact, name && personName(name), now);
  return { ...shownSetup(setup), setupId: setup.id, created: true, code };
}

/**
 * Finds the setup that a revocation or replacement is about, provided the caller saw its present
 * version.
 */
function changeableSetup({ setups }: Company, body: { setupId: string; expectedVersion: number }): Setup {
  const setup = setups.find(({ id }) => id === body.setupId.toLowerCase());
  // If no setup has the ID, the left side is undefined, which equals no expected number, so an
  // unknown setup also ends as a conflict.
  requireTeam(setup?.version === body.expectedVersion, "conflict");
  // The stored state counts here, not the time: a setup whose term has run out can still be
  // changed while it is stored as pending or locked. One that is revoked or replaced stays so.
  requireTeam(setup.state === "pending" || setup.state === "locked", "conflict");
  return setup;
}

function shownSetup(setup: Setup) {
  // The contact appears under a key named after its kind, as `phone` or `email`. The name is left
  // out entirely when there is none, so the reply has no empty field.
  const { contact, version, expiresAt, name } = setup;
  return {
    [contactKind(setup)]: contact,
    version,
    expiresAt: new Date(expiresAt).toISOString(),
    ...(name !== undefined && { name }),
  };
}

/**
 * A contact with "@" in it is an email address; one without, such as +639001112222, is a phone
 * number.
 */
function contactKind({ contact }: Pick<Setup, "contact">): "phone" | "email" {
  return contact.includes("@") ? "email" : "phone";
}
