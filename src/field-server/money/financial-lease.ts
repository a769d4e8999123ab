import { authorize } from "../../field-protocol/checks";
import { requireFinancial } from "../../money-book/financial-error";
import type { CompanyRole } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import type { FieldFinancialSnapshot, FieldServiceDeps, FinancialReply, MoneyTransactions } from "../ports";

/** What a transaction relies on beside its lease: drivers who must still be drivers when it ends. */
export interface Rechecked {
  check(): void;
}
export type RelyOn = <Sources extends Rechecked>(sources: Sources) => Sources;

/** The current lease, for money work that drivers may not do. */
export function captureOfficeLease({
  session,
  guard,
}: Pick<FieldServiceDeps, "session" | "guard">): CompanySessionLease {
  const lease = session.getSnapshot();
  requireFinancial(lease && lease.role !== "driver", "forbidden");
  return guard.capture(lease.companyId, lease.userId, lease.role, lease.token);
}

/**
 * Runs the body in one money transaction, which is rolled back if the lease ends meanwhile, or anything else that
 * the body relies on. The lease is checked once more after the commit: a caller who has just lost access gets no
 * answer, but the change stays, and its result can be asked for.
 */
export async function runUnderLease<Result, Snapshot = FieldFinancialSnapshot>(
  { store, guard }: Pick<FieldServiceDeps<MoneyTransactions<Snapshot>>, "store" | "guard">,
  lease: CompanySessionLease,
  body: (snapshot: Snapshot, relyOn: RelyOn) => Promise<FinancialReply<Result>>,
): Promise<Result> {
  const relied: Rechecked[] = [];
  const check = () => {
    guard.check(lease);
    for (const sources of relied) sources.check();
  };
  const result = await store.transaction(
    lease.companyId,
    (snapshot) =>
      body(snapshot, (sources) => {
        relied.push(sources);
        return sources;
      }),
    check,
  );
  check();
  return result;
}

/**
 * The lease for a read that drivers may make, too: the guard would refuse them. `check` refuses as soon as there is
 * another lease, or the token belongs to another member.
 */
export async function captureFieldFinancialRead(
  { session, authorize: memberOf, now }: Pick<FieldServiceDeps, "session" | "authorize" | "now">,
  companyId: string,
  userId: string,
  role: CompanyRole,
  token: string,
): Promise<{ ticket: CompanySessionLease; check: () => Promise<void> }> {
  const ticket = session.getSnapshot();
  requireFinancial(ticket, "forbidden");

  const check = async () => {
    requireFinancial(
      session.getSnapshot() === ticket &&
        ticket.companyId === companyId &&
        ticket.userId === userId &&
        ticket.role === role &&
        ticket.token === token &&
        ticket.active === true &&
        ticket.online === true &&
        (ticket.aal === "aal2" || role === "driver") &&
        Number.isFinite(ticket.expiresAt) &&
        ticket.expiresAt > now() &&
        ticket.leaseId !== "",
      "forbidden",
    );
    const member = await memberOf(token, companyId);
    authorize(member, companyId, role !== "driver");
    requireFinancial(member.userId === userId && member.role === role, "forbidden");
  };

  await check();
  return { ticket, check };
}
