/*
 * Carries out the team screen's actions as requests to the company's server. Loading merges three
 * answers into one list of members, each with a label, and one list of setups; the other methods
 * each send one write. Nothing is stored here between calls, so the caller has to load again to
 * see what a write has changed.
 */
import type { ApiClientOptions } from "../../../app-api/api-client";
import { toldApart } from "../../../basics/told-apart";
import { createTeamHttpClient } from "../../../team/team-client";
import { ROLE_NAMES } from "../../../team/team-names";
import type { TeamMember } from "../../../team/team-records";
import type { SetupListingRow } from "../../../team/team-writes";
import { contactOf, type TeamPort } from "./team-port";

export interface ConnectedTeamOptions extends ApiClientOptions {
  /** The company's id. */
  company: string;
  /** A new one for every write. */
  uuid(): string;
}

/** The team as the company's server has it. */
export function connectedTeamPort({ company, uuid, ...api }: ConnectedTeamOptions): TeamPort {
  const client = createTeamHttpClient(api);

  return {
    async load() {
      // The three reads run at the same time, and one failure fails the whole load, so the screen
      // doesn't get a team with half its setups.
      const [team, drivers, office] = await Promise.all([
        client.read(company),
        client.driverSetups(company),
        client.officeSetups(company),
      ]);
      const setups = [...office.setups, ...drivers.setups];
      const members = team.members.map((member) => {
        const { userId, role, status, name } = member;
        const contact = contactIn(setups, userId);
        const label = name ?? `${ROLE_NAMES[role]} ${contact ? `· ${contact}` : accountOf(userId)}`;
        return { userId, role, status, label };
      });
      const knownBy = ({ userId }: TeamMember) => contactIn(setups, userId) ?? accountOf(userId);
      return { members: toldApart(members, knownBy), setups };
    },
    // Each call makes its own requestId, so pressing the button again counts as a new request and
    // not as a repeat of the last one.
    addDriver: (phone, name) =>
      client.write("create_driver_setup", company, { requestId: uuid(), phone, name }),
    addOffice: (email, name) =>
      client.write("create_office_setup", company, { requestId: uuid(), email, name }),
    async rename(userId, name) {
      await client.write("rename_member", company, { requestId: uuid(), userId, name });
    },
    // The server keeps the setups of both roles in one list, under the drivers' name.
    async revoke(setup) {
      await client.write("revoke_driver_setup", company, { requestId: uuid(), ...versionOf(setup) });
    },
    replace: (setup) =>
      client.write("replace_driver_setup", company, { requestId: uuid(), ...versionOf(setup) }),
    async resetAuthenticator(userId) {
      await client.write("reset_office_mfa", company, { requestId: uuid(), userId });
    },
  };
}

/** The contact of the setup that made the account, which has its id. */
function contactIn(setups: readonly SetupListingRow[], userId: string): string | undefined {
  // The state matters as well as the id: a setup that hasn't been used has made no account, so it
  // says nothing about a member.
  const setup = setups.find(({ id, state }) => id === userId && state === "consumed");
  return setup && contactOf(setup);
}

const accountOf = (userId: string) => `account ${userId.slice(0, 8)}`;

/**
 * Sends the version that the owner saw in the list. If the setup has changed since, the numbers
 * differ and the server refuses the write.
 */
const versionOf = ({ id, version }: SetupListingRow) => ({ setupId: id, expectedVersion: version });
