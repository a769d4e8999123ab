import { isRecord } from "../../../basics/records";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { requireFinancial } from "../../../money-book/financial-error";
import type { UnrecordedMoney } from "../../../money-book/messages/unrecorded-money";
import type { Centavos } from "../../../money-book/money";
import type { FollowUpList, HistoricalFollowUpRow } from "../../../money-book/views/follow-up";
import { useLeaseRead, type NoResult } from "../../../ui/use-lease-read";

/** What customers owe the company, and its cash that drivers hold. */
export interface CompanyMoney {
  kind: "ready";
  company: string;
  /** In milliseconds since the epoch. */
  readAt: number;
  followUp: FollowUpList<HistoricalFollowUpRow>;
  /** Delivered trips that nobody has charged yet. Some are of customers who were archived since. */
  unpriced: { total: number; archived: number };
  unrecorded: readonly UnrecordedMoney[];
  /** The ids of delivered trips that have a charge of nothing. */
  chargedNothing: readonly string[];
}

export type FieldMoneyState =
  | CompanyMoney
  /** A money request of the reader's own is not settled: it may change every balance. */
  | { kind: "pending" }
  /** Money needs the authenticator. */
  | { kind: "step_up" }
  | NoResult;

/** Balances are shown whole and current, or not at all. */
export function useFieldMoney(runtime: FieldRuntime | undefined): FieldMoneyState | undefined {
  return useLeaseRead<FieldMoneyState>(runtime, async ({ companyId, aal }) => {
    // The hosted server refuses such a lease altogether, which would end the sign-in.
    if (aal !== "aal2") return { kind: "step_up" };
    try {
      const reply = await runtime!.today.money();
      if (reply.pending) return { kind: "pending" };
      requireFinancial(reply.companyId === companyId, "unavailable");
      const { followUp, unpriced, unrecorded = [], chargedNothing = [] } = reply;
      const money = { followUp, unpriced, unrecorded, chargedNothing };
      return { kind: "ready", company: companyId, readAt: Date.now(), ...money };
    } catch (failure) {
      if (isRecord(failure) && failure["reason"] === "mfa_required") return { kind: "step_up" };
      throw failure;
    }
  });
}

export interface MoneyPosition {
  owed: Centavos;
  /** How many customers owe it. */
  customers: number;
  /** Paid by customers, and not yet applied to what they owe. */
  unapplied: Centavos;
  /** The company's cash that drivers hold. Below 0, they paid more than they had. */
  cash: Centavos;
  /** How many delivered trips nobody has charged yet. */
  unbilled: number;
}

export function moneyPosition({
  followUp,
  unpriced,
}: Pick<CompanyMoney, "followUp" | "unpriced">): MoneyPosition {
  const position = { owed: 0, customers: 0, unapplied: 0, cash: 0, unbilled: unpriced.total };
  for (const row of followUp.rows) {
    if (row.kind === "driver") {
      position.cash += row.cash;
      continue;
    }
    position.unapplied += row.unapplied;
    if (row.outstanding > 0) {
      position.owed += row.outstanding;
      position.customers += 1;
    }
  }
  return position;
}
