/*
 * Plays the part of the company's server for the sample team, with members and setups held in the
 * variables of one previewTeamPort call. Phone numbers, e-mail addresses and names pass through
 * shared helpers, and clashes are refused through requireTeam. Adding and replacing both go
 * through issue, which makes the record and the code; revoking and replacing first pass through
 * changeable, which finds the current setup. Codes are made up from a running number.
 */
import { requireTeam } from "../../../app-api/team-error";
import { phMobile } from "../../../basics/ph-mobile";
import { normalizeContact, personName } from "../../../team/team-names";
import type { SetupCodeRecord, SetupContact, SetupListingRow } from "../../../team/team-writes";
import { contactOf, isOpenSetup, type TeamMemberRow, type TeamPort } from "./team-port";

const HOUR_MS = 3_600_000;
const SETUP_MS = 72 * HOUR_MS;
/**
 * The sample members have the numbers 1 to 4 and the sample setups 5 to 9, so new setups go on
 * from 10 without sharing an id.
 */
const FIRST_NEW_SETUP = 10;

/**
 * Pads the number to the twelve digits of a UUID's last group: 10 gives 000000000010 there.
 */
const sampleId = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, "0")}`;
/**
 * The first new setup, number 10, gets DEMO-0010-2468.
 */
const sampleCode = (number: number) => ["DEMO", String(number).padStart(4, "0"), "2468"].join("-");

const MEMBERS: readonly TeamMemberRow[] = [
  { userId: sampleId(1), role: "owner", status: "active", label: "Sample owner (you)" },
  { userId: sampleId(2), role: "office", status: "active", label: "Sample office · office@hauling.example" },
  { userId: sampleId(3), role: "driver", status: "active", label: "Sample driver · +639170000003" },
  { userId: sampleId(4), role: "office", status: "suspended", label: "Sample former office" },
];

/** A made-up team on this device alone, with a setup in each state. It is forgotten with the port. */
export function previewTeamPort(): TeamPort {
  // Read once, so that the sample expiry times all count from the same moment. An hoursLeft of -5
  // gives a time five hours before it.
  const openedAt = Date.now();
  const sample = (
    number: number,
    contact: SetupContact,
    state: SetupListingRow["state"],
    hoursLeft: number,
    version = 1,
  ): SetupListingRow => ({
    id: sampleId(number),
    ...contact,
    state,
    version,
    expiresAt: new Date(openedAt + hoursLeft * HOUR_MS).toISOString(),
  });

  // Renaming puts a new array here and leaves MEMBERS as it is, since that constant is shared by
  // every port made from this module.
  let members = MEMBERS;
  let setups: readonly SetupListingRow[] = [
    sample(9, { email: "dispatch@hauling.example" }, "pending", 70),
    sample(5, { phone: "+639170000005" }, "locked", 40),
    sample(6, { phone: "+639170000006" }, "consumed", 10),
    sample(7, { phone: "+639170000007" }, "expired", -5),
    sample(8, { phone: "+639170000008" }, "revoked", 60, 2),
  ];
  let nextNumber = FIRST_NEW_SETUP;

  // The list is changed only after personName has returned, so a name that makes it throw adds no
  // setup, although the number is used up by then.
  function issue(contact: SetupContact, typedName: string | undefined): SetupCodeRecord {
    const number = nextNumber;
    nextNumber += 1;
    const setup: SetupListingRow = {
      id: sampleId(number),
      ...contact,
      ...(typedName !== undefined && { name: personName(typedName) }),
      state: "pending",
      version: 1,
      expiresAt: new Date(Date.now() + SETUP_MS).toISOString(),
    };
    setups = [setup, ...setups];
    const { id, state: _, ...record } = setup;
    // The code goes out in this record and is not kept in setups, so a later load can't bring it
    // back.
    return { ...record, setupId: id, created: true, code: sampleCode(number) };
  }

  // Only a pending setup blocks its contact. A locked, used, expired or revoked one doesn't, so
  // +639170000005 from the samples can be added again.
  function requireNobodyWaits(contact: string) {
    const isWaiting = setups.some((setup) => setup.state === "pending" && contactOf(setup) === contact);
    requireTeam(!isWaiting, "conflict");
  }

  // Finds the setup by id and version, so a row from an outdated list is refused: revoking turns
  // version 1 into 2, and a row that still says 1 no longer matches. It returns the very object
  // held in setups, because the callers compare by identity.
  function changeable({ id, version }: SetupListingRow): SetupListingRow {
    const setup = setups.find((other) => other.id === id && other.version === version);
    requireTeam(setup && isOpenSetup(setup), "conflict");
    return setup;
  }

  return {
    // Hands out new arrays, so sorting or extending them elsewhere doesn't disturb the port's own
    // lists.
    load: async () => ({ members: [...members], setups: [...setups] }),
    async addDriver(typedPhone, name) {
      const phone = phMobile(typedPhone);
      requireTeam(phone);
      requireNobodyWaits(phone);
      return issue({ phone }, name);
    },
    async addOffice(typedEmail, name) {
      const email = normalizeContact("office", typedEmail);
      requireNobodyWaits(email);
      return issue({ email }, name);
    },
    async rename(userId, typedName) {
      const label = personName(typedName);
      requireTeam(
        members.some((member) => member.userId === userId),
        "forbidden",
      );
      members = members.map((member) => (member.userId === userId ? { ...member, label } : member));
    },
    async revoke(row) {
      const revoked = changeable(row);
      setups = setups.map((setup) =>
        setup === revoked ? { ...setup, state: "revoked", version: setup.version + 1 } : setup,
      );
    },
    async replace(row) {
      const replaced = changeable(row);
      const { phone, email } = replaced;
      // Doesn't ask requireNobodyWaits, because the setup being replaced may itself be the pending
      // one. The old setup is taken out after issue has succeeded, so a failure there leaves it in
      // place.
      const record = issue(phone === undefined ? { email } : { phone }, row.name);
      setups = setups.filter((setup) => setup !== replaced);
      return record;
    },
    async resetAuthenticator(userId) {
      const member = members.find((other) => other.userId === userId);
      // The check is all that happens: the sample members have no authenticator to remove, so a
      // reset that is allowed changes nothing.
      requireTeam(member?.role === "office" && member.status === "active", "forbidden");
    },
  };
}
