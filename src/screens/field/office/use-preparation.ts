import { useState } from "react";
import { sentenceOf } from "../../../field-protocol/field-error";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isOfMoney } from "../../../requests/open-work";
import type { CompanySessionLease } from "../../../session/company-session";
import { useCurrentStep } from "../../../ui/use-current-step";
import type { MoneyDecisions } from "../drivers-reports/review-rows";
import { isFirstPayment } from "./first-payment";
import type { Opened } from "./use-office-place";

export interface PreparedReport {
  row: FieldInboxRow;
  /** All reports, and what is known of their money. */
  rows: readonly FieldInboxRow[];
  decisions: MoneyDecisions;
  /** The user was asked already what the customer owed before their first payment. */
  isAsked: boolean;
  open(next: Opened): void;
}

/** Leads from a driver's report of money to the decision on it: the company's book has to take the report in first. */
export function usePreparation(runtime: FieldRuntime, lease: CompanySessionLease) {
  const [isPreparing, setPreparing] = useState(false);
  const [failure, setFailure] = useState("");
  const whileCurrent = useCurrentStep({ session: runtime.session, lease });

  async function next({ row, rows, decisions, isAsked }: PreparedReport): Promise<Opened> {
    if (!isAsked && (await isFirstPayment(runtime, row, rows, decisions))) {
      return { kind: "first-payment", row };
    }
    return { kind: "decision", intent: await runtime.finance.prepare(row.claim.sourceId) };
  }

  async function explain(refusal: unknown): Promise<string> {
    const reason = sentenceOf(refusal);
    if (reason !== undefined) return ` ${reason}`;
    // The page names another save that is open, and leads to it.
    const other = await runtime.finance.openWork().catch(() => null);
    return isOfMoney(other) ? "" : " Refresh it; no money decision was sent.";
  }

  return {
    isPreparing,
    /** Why the last report could not be prepared; empty for no reason. */
    failure,
    forgetFailure: () => setFailure(""),
    async prepare(report: PreparedReport) {
      setPreparing(true);
      setFailure("");
      try {
        whileCurrent(report.open)(await next(report));
      } catch (refusal) {
        const reason = await explain(refusal);
        whileCurrent(setFailure)(`This report could not be prepared.${reason}`);
      }
      setPreparing(false);
    },
  };
}
