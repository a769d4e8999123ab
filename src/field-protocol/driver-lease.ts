import type { CompanySessionLease } from "../session/company-session";
import type { FieldOwner } from "./download";

/** True while this driver is signed in within reach of the company's server. */
export function isDriverOnline(
  lease: CompanySessionLease | null,
  now: number,
  owner: FieldOwner | null = lease,
): lease is CompanySessionLease {
  return (
    lease !== null &&
    lease.companyId === owner?.companyId &&
    lease.userId === owner.userId &&
    lease.role === "driver" &&
    lease.active === true &&
    (lease.aal === "aal1" || lease.aal === "aal2") &&
    lease.online === true &&
    lease.token !== "" &&
    lease.leaseId !== "" &&
    lease.expiresAt > now
  );
}
