import { ensure, reasonOf } from "../../field-protocol/field-error";
import { parseCompanies, type AccessGateway } from "../../session/access";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { FieldCall } from "./field-calls";

export interface ConnectedCallPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  /** The companies of the token's user, as the service lists them now. */
  companies(token: string): ReturnType<AccessGateway["listCompanies"]>;
  /** The user has lost the lease's company. */
  onCompanyGone(lease: CompanySessionLease): Promise<void>;
  /** The server refused the current lease. */
  onRefused(): void;
}

/**
 * Calls of the company's hosted server. What it answers counts only under the lease that it was asked under:
 * an answer that comes later may be another user's, and a refusal says nothing of whoever is there now.
 */
export function createConnectedCalls(ports: ConnectedCallPorts): FieldCall {
  const { session, companies, onCompanyGone, onRefused } = ports;
  const goneByLease = new WeakMap<CompanySessionLease, Promise<boolean>>();

  /** Asked once for each lease, however many calls are refused under it. */
  function isCompanyGone(lease: CompanySessionLease): Promise<boolean> {
    const gone = goneByLease.get(lease) ?? askWhetherGone(lease).catch(() => false);
    goneByLease.set(lease, gone);
    return gone;
  }

  async function askWhetherGone({ token, companyId }: CompanySessionLease) {
    const memberships = parseCompanies(await companies(token));
    return !memberships.some((membership) => membership.companyId === companyId);
  }

  async function close(lease: CompanySessionLease, reason: ReturnType<typeof reasonOf>) {
    const isCurrent = () => session.getSnapshot() === lease;
    if (!isCurrent() || (reason !== "signed_out" && reason !== "forbidden")) return;
    if (reason === "forbidden" && (await isCompanyGone(lease))) await onCompanyGone(lease);
    if (isCurrent()) onRefused();
  }

  return async (_mode, work) => {
    const lease = session.getSnapshot();
    try {
      const answer = await work();
      ensure(session.getSnapshot() === lease, "unavailable");
      return answer;
    } catch (failure) {
      if (lease) await close(lease, reasonOf(failure));
      throw failure;
    }
  };
}
