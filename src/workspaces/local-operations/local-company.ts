import type { CompanyFixtures } from "../sample-company/fixtures";

/** What is around the money book of a company that is on this device alone. */
export type LocalCompany = Pick<CompanyFixtures, "driver" | "customer" | "sources" | "initialBook">;

/** All companies of one workspace. */
export interface LocalCompanies {
  readonly ids: readonly string[];
  /** Refuses an id that is none of them. */
  of(companyId: string): LocalCompany;
}
