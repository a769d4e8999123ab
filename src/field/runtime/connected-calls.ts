import { ensure, reasonOf, sentenceOf } from "../../field-protocol/field-error";
import { parseCompanies, refusalReason, type AccessGateway } from "../../session/access";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { FieldCall } from "./field-calls";

export interface ConnectedCallPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  /** The companies of the token's user, as the service lists them now. */
  companies(token: string): ReturnType<AccessGateway["listCompanies"]>;
  /** The user has lost the lease's company. */
  onCompanyGone(lease: CompanySessionLease): Promise<void>;
  /** The server refused the current lease, and may say why, or the token that it came with has ended. */
  onRefused(lease: CompanySessionLease, hasEnded: boolean, why: string | undefined): void;
}

/** What a refused lease comes to: its company is gone, its token has ended, or neither is known. */
type Refusal = "gone" | "ended" | "unexplained";

/**
 * Calls of the company's hosted server. What it answers counts only under the lease that it was asked under:
 * an answer that comes later may be another user's, and a refusal says nothing of whoever is there now.
 */
export function createConnectedCalls(ports: ConnectedCallPorts): FieldCall {
  const { session, companies, onCompanyGone, onRefused } = ports;
  const refusals = new WeakMap<CompanySessionLease, Promise<Refusal>>();

  /** The field server gives no reason. The service is asked once for each lease, however many calls are refused. */
  function explain(lease: CompanySessionLease): Promise<Refusal> {
    const refusal = refusals.get(lease) ?? ask(lease);
    refusals.set(lease, refusal);
    return refusal;
  }

  async function ask({ token, companyId }: CompanySessionLease): Promise<Refusal> {
    try {
      const memberships = parseCompanies(await companies(token));
      const isMember = memberships.some((membership) => membership.companyId === companyId);
      return isMember ? "unexplained" : "gone";
    } catch (failure) {
      return refusalReason(failure) === "signed_out" ? "ended" : "unexplained";
    }
  }

  async function close(lease: CompanySessionLease, failure: unknown) {
    const reason = reasonOf(failure);
    const isCurrent = () => session.getSnapshot() === lease;
    if (!isCurrent() || (reason !== "signed_out" && reason !== "forbidden")) return;
    const refusal = reason === "forbidden" ? await explain(lease) : "ended";
    if (refusal === "gone") await onCompanyGone(lease);
    if (isCurrent()) onRefused(lease, refusal === "ended", sentenceOf(failure));
  }

  return async (_mode, work) => {
    const lease = session.getSnapshot();
    try {
      const answer = await work();
      ensure(session.getSnapshot() === lease, "unavailable");
      return answer;
    } catch (failure) {
      if (lease) await close(lease, failure);
      throw failure;
    }
  };
}
