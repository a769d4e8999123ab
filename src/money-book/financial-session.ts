import { requireFinancial } from "./financial-error";
import { maySendFinancial, type FinancialCommand } from "./messages/financial-request";
import type { CompanyRole } from "./model/snapshots";

/** What this rule reads of a member's lease on a company. */
export interface FinancialLease {
  leaseId: string;
  companyId: string;
  userId: string;
  role: CompanyRole;
  active: boolean;
  online: boolean;
  aal: "aal1" | "aal2";
  /** Milliseconds since the epoch. */
  expiresAt: number;
  token: string;
}

const ACCESS_TOKEN = /^[A-Za-z0-9_.-]{1,8185}$/;

/** Whether the lease is this member's, and has not run out: what any work with the company's money needs first. */
export function isMemberLease(
  lease: FinancialLease,
  scope: { companyId: string; userId: string },
  now: number,
): boolean {
  return (
    lease.companyId === scope.companyId &&
    lease.userId === scope.userId &&
    lease.active === true &&
    Number.isFinite(now) &&
    Number.isFinite(lease.expiresAt) &&
    lease.expiresAt > now &&
    typeof lease.leaseId === "string" &&
    lease.leaseId !== "" &&
    typeof lease.token === "string" &&
    ACCESS_TOKEN.test(lease.token)
  );
}

/** Whether the signed-in member may work with the company's money now, and may send this command. Answers with a copy of the lease. */
export function requireFinancialSession<Lease extends FinancialLease>(
  lease: Lease | null | undefined,
  scope: { companyId: string; userId: string },
  now: number,
  command?: Pick<FinancialCommand, "kind">,
): Lease {
  requireFinancial(
    lease &&
      isMemberLease(lease, scope, now) &&
      lease.online === true &&
      lease.aal === "aal2" &&
      (lease.role === "owner" || lease.role === "office") &&
      (!command || maySendFinancial(lease.role, command.kind)),
    "forbidden",
  );
  return { ...lease };
}
