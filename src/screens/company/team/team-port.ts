import type { TeamMember } from "../../../team/team-records";
import type { SetupCodeRecord, SetupContact, SetupListingRow } from "../../../team/team-writes";

export interface TeamMemberRow extends Omit<TeamMember, "name"> {
  /** What the screen calls this member. */
  readonly label: string;
}

export interface TeamListing {
  readonly members: readonly TeamMemberRow[];
  readonly setups: readonly SetupListingRow[];
}

/** The people of one company. Refusals are `TeamError`, `AccessError` and `UncertainTeamWrite`. */
export interface TeamPort {
  load(): Promise<TeamListing>;
  addDriver(phone: string, name: string): Promise<SetupCodeRecord>;
  addOffice(email: string, name: string): Promise<SetupCodeRecord>;
  rename(userId: string, name: string): Promise<void>;
  revoke(setup: SetupListingRow): Promise<void>;
  /** A new code in place of one that was lost, for the same person. */
  replace(setup: SetupListingRow): Promise<SetupCodeRecord>;
  resetAuthenticator(userId: string): Promise<void>;
}

export function contactOf(setup: SetupContact): string {
  return setup.phone === undefined ? setup.email : setup.phone;
}

/** Whether there is still a code to end: used and revoked ones let nobody in. */
export function isOpenSetup({ state }: SetupListingRow): boolean {
  return state === "pending" || state === "locked" || state === "expired";
}
