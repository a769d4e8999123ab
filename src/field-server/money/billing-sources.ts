/*
 * Looks up the customers, drivers and trips that a billing command names, for one company and one
 * session lease. The lookups share the snapshot's state and setup records, and a single driver
 * lookup whose check runs together with the lease's. A trip takes the longest path: its delivery
 * is confirmed, its photos are verified, and then the lease, drivers and customer are checked
 * before the source is handed out.
 */
import { validateChargeSource } from "../../money-book/charges/charged-delivery";
import { requireFinancial } from "../../money-book/financial-error";
import type { ChargeSource, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";
import type { SubjectLookup } from "../../money-book/subject-lookup";
import type { CompanySessionLease } from "../../session/company-session";
import { createDriverLookup } from "../company-drivers";
import type { FieldFinancialSnapshot, FieldServiceDeps } from "../ports";
import { confirmedDelivery } from "./confirmed-delivery";
import type { Rechecked } from "./financial-lease";
import { verifyPhotos } from "./financial-sources";

export type BillingSourceDeps = Pick<FieldServiceDeps, "guard" | "digest" | "verify" | "driver">;

/** Looks up whom and what the office bills, within one transaction. An unknown id is refused. */
export interface BillingSources extends Rechecked {
  customer(id: string): CustomerFacts;
  driver(id: string): DriverFacts;
  /** The trip's delivery, with its photos in place and its customer still active. */
  chargeTrip(tripId: string): Promise<ChargeSource>;
  /** The same lookups, in the form that a financial request's event is made with. */
  sources: SubjectLookup;
}

export function fieldBillingSources(
  { state, setup, evidence }: FieldFinancialSnapshot,
  lease: CompanySessionLease,
  { guard, digest, verify, driver: findDriver }: BillingSourceDeps,
): BillingSources {
  const { companyId } = state;
  const drivers = createDriverLookup(findDriver, companyId);

  function check() {
    guard.check(lease);
    drivers.check();
  }

  function customer(id: string): CustomerFacts {
    const found = setup.find((record) => record.kind === "customer" && record.id === id);
    // An id that isn't found gives undefined here, so it is refused just as another company's
    // customer is: "forbidden". A customer of this company who is no longer active gives
    // "conflict".
    requireFinancial(found?.companyId === companyId, "forbidden");
    requireFinancial(found.status === "active", "conflict");
    return { id, companyId, label: found.label, active: true };
  }

  async function chargeTrip(tripId: string): Promise<ChargeSource> {
    const { source, row } = await confirmedDelivery(state, tripId, digest);
    await verifyPhotos(verify, row, evidence);
    // Both steps above wait, and the lease or the drivers may have changed meanwhile. Checking
    // earlier would miss that.
    check();
    customer(source.customer.id);
    validateChargeSource(source, companyId);
    return source;
  }

  return {
    check,
    customer,
    driver: drivers.driver,
    chargeTrip,
    sources: {
      // Being async, these two turn a thrown refusal into a rejected promise.
      customer: async (id) => customer(id),
      driver: async (id) => drivers.driver(id),
      chargeTrip,
    },
  };
}
