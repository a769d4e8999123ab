import { ensure, reasonOf, sentenceOf } from "../../field-protocol/field-error";
import { parseCompanies, refusalReason, type AccessGateway } from "../../session/access";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { FieldCall } from "./field-calls";

export interface ConnectedCallPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  /** The companies of the token's user, as the service lists them now. */
  companies(token: string): ReturnType<AccessGateway["listCompanies"]>;
  /** Called when the user no longer belongs to the lease's company. */
  onCompanyGone(lease: CompanySessionLease): Promise<void>;
  /**
   * Called when the server has refused the current lease. `hasEnded` is true if only its token had ended. `why`
   * is the server's sentence, if it gave one.
   */
  onRefused(lease: CompanySessionLease, hasEnded: boolean, why: string | undefined): void;
}

/** Why a lease was refused: its company is gone, its token has ended, or nobody knows. */
type Refusal = "gone" | "ended" | "unexplained";

/**
 * Calls of the company's hosted server. Answers count only under the lease that they were asked under: a later
 * one could reach another user, and a refusal says nothing about whoever is signed in by then.
 */
export function createConnectedCalls(ports: ConnectedCallPorts): FieldCall {
  const { session, companies, onCompanyGone, onRefused } = ports;
  const refusals = new WeakMap<CompanySessionLease, Promise<Refusal>>();

  /**
   * The field server doesn't say why it refuses a lease. So the app API is asked for the user's companies, once
   * for each lease.
   */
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
