import { createObservable } from "../../basics/observable";
import type { LeaseGuard } from "../../field-server/ports";
import { requireFinancial } from "../../money-book/financial-error";
import type { CompanySessionLease } from "../../session/company-session";
import type { CompanyRole } from "../../team/team-records";
import { createCompanyGuard } from "../sample-company/company-guard";
import { evaluationCompany } from "./fixtures";

/** What can become of somebody's access while they work. */
export const evaluationModes = [
  "Owner",
  "Office",
  "Driver denied",
  "Other company",
  "Offline",
  "Expired",
] as const;
export type EvaluationMode = (typeof evaluationModes)[number];

/**
 * A session whose user switches it from one situation to the next. The evaluation's service checks its leases here,
 * too.
 */
export interface EvaluationSession extends LeaseGuard {
  /** Begins a new lease, also in the situation that holds already. */
  select(mode: EvaluationMode): void;
  mode(): EvaluationMode;
  /** Null once disposed. */
  getSnapshot(): CompanySessionLease | null;
  subscribe(listener: () => void): () => void;
  dispose(): void;
}

const HOUR_MS = 3_600_000;
const ROLES: Partial<Record<EvaluationMode, CompanyRole>> = { Office: "office", "Driver denied": "driver" };

export function createEvaluationSession(now: () => number): EvaluationSession {
  const state = createObservable<CompanySessionLease | null>(null);
  let mode: EvaluationMode = "Owner";
  let selections = 0;
  let isDisposed = false;
  const guard = createCompanyGuard(
    { getSnapshot: state.get },
    {
      /** The evaluation has no list of members: the lease itself says who the user is. */
      authorize(_token, companyId) {
        const lease = state.get();
        requireFinancial(lease && companyId === evaluationCompany, "forbidden");
        return lease;
      },
    },
    now,
  );

  function select(next: EvaluationMode) {
    requireFinancial(evaluationModes.includes(next), "invalid_request");
    if (isDisposed) return;
    mode = next;
    selections += 1;
    const role = ROLES[mode] ?? "owner";
    state.set({
      companyId: mode === "Other company" ? "other-evaluation-company" : evaluationCompany,
      userId: `evaluation-${role}`,
      role,
      aal: "aal2",
      active: true,
      online: mode !== "Offline",
      token: `evaluation.session.${selections}`,
      leaseId: `evaluation-lease-${selections}`,
      expiresAt: now() + (mode === "Expired" ? -1 : HOUR_MS),
    });
  }
  select("Owner");

  return {
    select,
    ...guard,
    mode: () => mode,
    getSnapshot: state.get,
    subscribe: state.subscribe,
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      state.set(null);
    },
  };
}
