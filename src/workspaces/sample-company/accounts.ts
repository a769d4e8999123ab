import { deepFreeze } from "../../basics/records";
import type { CompanyRole, DriverFacts } from "../../money-book/model/snapshots";

/** The two companies that preview builds work in, without any network. */
export const workspaceCompanies = deepFreeze([
  { id: "cccccccc-cccc-4ccc-8ccc-ccccccccccc1", name: "Zedur Ozadezu · Sample" },
  { id: "cccccccc-cccc-4ccc-8ccc-ccccccccccc2", name: "Vuzeze Rerazuvi · Sample" },
]);

export interface WorkspaceAccount {
  readonly id: string;
  readonly email: string;
  readonly label: string;
  readonly role: CompanyRole;
  /** The account's companies, by their places in `workspaceCompanies`. */
  readonly companies: readonly number[];
}

/** Who can sign in there. The revoked account shows what a user without any company meets. */
export const workspaceAccounts: readonly WorkspaceAccount[] = deepFreeze([
  account(1, "owner", "Sample Owner", "owner", [0, 1]),
  account(2, "office", "Sample Office", "office", [0]),
  account(3, "second-owner", "Second Sample Owner", "owner", [0]),
  account(4, "driver", "Sample Driver", "driver", [0, 1]),
  account(5, "revoked", "Revoked Sample Account", "office", []),
  account(6, "second-driver", "Second Sample Driver", "driver", [0]),
]);

/** The account that owns both companies, and the driver of both. */
export const sampleOwner = workspaceAccounts[0]!;
export const sampleDriver = workspaceAccounts[3]!;

/** In the order of the accounts. */
export function driversOf(companyId: string): readonly DriverFacts[] {
  return workspaceAccounts
    .filter(({ role, companies }) => role === "driver" && companies.some(isCompany(companyId)))
    .map(({ id, label }) => deepFreeze({ id, companyId, role: "driver", label, active: true }));
}

export const isCompany = (companyId: string) => (place: number) =>
  workspaceCompanies[place]?.id === companyId;

function account(
  number: number,
  name: string,
  label: string,
  role: CompanyRole,
  companies: readonly number[],
): WorkspaceAccount {
  // Nobody can receive mail there: the domain is reserved for tests.
  const email = `${name}@sample-hauling.test`;
  return { id: `aaaaaaaa-aaaa-4aaa-8aaa-aaaaaaaaaaa${number}`, email, label, role, companies };
}
