/*
 * Fetches a customer or driver through the lookup that the caller passes in, and returns it when
 * it has the requested id, belongs to the given company and is active.
 */
import { requireFinancial } from "./financial-error";
import type { ChargeSource, CustomerFacts, DriverFacts } from "./model/snapshots";

/** Finds a customer, driver or delivery as it is now. An error that it throws reaches the sender unchanged. */
export type Lookup<Facts> = (id: string) => Promise<Facts | null | undefined>;

export interface SubjectLookup {
  customer: Lookup<CustomerFacts>;
  driver: Lookup<DriverFacts>;
  chargeTrip: Lookup<ChargeSource>;
}

export async function findCustomer(
  lookup: Pick<SubjectLookup, "customer">,
  id: string,
  companyId: string,
): Promise<CustomerFacts> {
  const customer = await lookup.customer(id);
  // Null, a different id, another company and an inactive customer all fail with the same code, so
  // the caller can't tell which it was.
  requireFinancial(
    customer && customer.id === id && customer.companyId === companyId && customer.active === true,
    "forbidden",
  );
  return customer;
}

export async function findDriver(
  lookup: Pick<SubjectLookup, "driver">,
  id: string,
  companyId: string,
): Promise<DriverFacts> {
  const driver = await lookup.driver(id);
  // A person of the company with another role fails here too.
  requireFinancial(
    driver &&
      driver.id === id &&
      driver.companyId === companyId &&
      driver.active === true &&
      driver.role === "driver",
    "forbidden",
  );
  return driver;
}
