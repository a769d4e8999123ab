import { requireFinancialSession } from "../../money-book/financial-session";
import type { CompanySessionLease } from "../../session/company-session";

/** Who may dispatch: whoever may work with the company's money, and office staff without their authenticator. */
export function requireFieldLease(lease: CompanySessionLease, now: number): void {
  const isStaff = lease.role === "office" && lease.aal === "aal1";
  requireFinancialSession(isStaff ? { ...lease, aal: "aal2" } : lease, lease, now);
}
