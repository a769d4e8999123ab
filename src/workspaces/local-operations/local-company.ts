import type { CompanyFixtures } from "../sample-company/fixtures";

/** The driver, customer, records and first book of a company that is on this device alone. */
export type LocalCompany = Pick<CompanyFixtures, "driver" | "customer" | "sources" | "initialBook">;

/** All companies of one workspace. */
export interface LocalCompanies {
  readonly ids: readonly string[];
  /** Refuses an id that belongs to none of these companies. */
  of(companyId: string): LocalCompany;
}
