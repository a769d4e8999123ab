import { randomUUID } from "node:crypto";
import type { CompanyRole } from "../src/team/team-records";
import type { Account } from "./accounts";
import { newAuthenticatorSecret } from "./authenticator";
import type { Backend } from "./backend";
import { createCompany } from "./companies";

/** Not a secret: it only opens accounts on this machine. */
export const SAMPLE_PASSWORD = "sample-password";

export const SAMPLE_CONTACTS = {
  owner: "owner@hauling.example",
  office: "office@hauling.example",
  driver: "+639000000002",
} satisfies Record<CompanyRole, string>;

/** A company with one member in each role. The owner and the office member have an authenticator. */
export async function addSampleCompany({ accounts, companies, onboard }: Backend) {
  const company = createCompany("Sample Hauling Company");
  companies.set(company.id, company);

  async function addMember(role: CompanyRole): Promise<Account> {
    const account = await accounts.create(SAMPLE_CONTACTS[role], SAMPLE_PASSWORD);
    if (role !== "driver")
      account.factors.push({ id: randomUUID(), status: "verified", secret: newAuthenticatorSecret() });
    company.members.set(account.id, { role, status: "active" });
    return account;
  }

  const members = {
    owner: await addMember("owner"),
    office: await addMember("office"),
    driver: await addMember("driver"),
  };
  await onboard(company.id);
  return { company, ...members };
}
