import { AccessError, type AccessReason } from "../../app-api/access-error";
import { type CompanyMembershipRow } from "../../session/access";
import type { CompanyRole } from "../../team/team-records";

export type SampleId = "owner" | "office" | "driver" | "mfa" | "pending" | "revoked" | "offline";

/** The situations in which a user can find company access, in the order in which they are offered. */
export const samples: readonly { id: SampleId; label: string }[] = [
  { id: "owner", label: "Owner sample" },
  { id: "office", label: "Office sample" },
  { id: "driver", label: "Driver sample" },
  { id: "mfa", label: "Needs authenticator" },
  { id: "pending", label: "No invitation yet" },
  { id: "revoked", label: "Access removed" },
  { id: "offline", label: "Connection unavailable" },
];

/** What the company's server would answer in the situation, in the form in which it answers. */
export async function previewCompanies(id: SampleId): Promise<CompanyMembershipRow[]> {
  const answer = ANSWERS[id];
  if (typeof answer === "string") throw new AccessError(answer);
  return answer;
}

const north = (role: CompanyRole): CompanyMembershipRow => ({
  company_id: "aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa",
  company_name: "North Hauling · Sample",
  role,
});

const south = (role: CompanyRole): CompanyMembershipRow => ({
  company_id: "bbbbbbbb-bbbb-bbbb-bbbb-bbbbbbbbbbbb",
  company_name: "South Materials · Sample",
  role,
});

/** The memberships, or the reason why there is no answer. */
const ANSWERS: Record<SampleId, CompanyMembershipRow[] | AccessReason> = {
  owner: [north("owner"), south("office")],
  office: [north("office")],
  driver: [north("driver")],
  mfa: "mfa_required",
  pending: [],
  revoked: [],
  offline: "unavailable",
};
