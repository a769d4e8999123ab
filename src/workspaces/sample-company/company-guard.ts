import type { LeaseGuard } from "../../field-server/ports";
import { requireFinancial } from "../../money-book/financial-error";
import { requireFinancialSession } from "../../money-book/financial-session";
import type { ActorFacts } from "../../money-book/model/snapshots";
import type { CompanySessionBridge } from "../../session/company-session";

export interface CompanyAuthority {
  /** The member that the token belongs to in that company; throws when there is none. */
  authorize(token: string, companyId: string): ActorFacts;
}

/**
 * Checks that a caller is who the current lease and the authority say. Services on this device ask again after every
 * wait.
 */
export function createCompanyGuard(
  session: Pick<CompanySessionBridge, "getSnapshot">,
  authority: CompanyAuthority,
  now: () => number = Date.now,
): LeaseGuard {
  const guard: LeaseGuard = {
    capture(companyId, userId, role, token) {
      const lease = session.getSnapshot();
      requireFinancial(lease, "forbidden");
      requireFinancialSession(lease, { companyId, userId }, now());
      const member = authority.authorize(token, companyId);
      requireFinancial(
        lease.token === token && lease.role === role && member.userId === userId && member.role === role,
        "forbidden",
      );
      return lease;
    },
    check(lease) {
      // Even an equal lease is refused when it is another object: something has changed since.
      requireFinancial(session.getSnapshot() === lease, "forbidden");
      return guard.capture(lease.companyId, lease.userId, lease.role, lease.token);
    },
  };
  return guard;
}
