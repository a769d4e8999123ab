import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { FinancialReceipt } from "../../../money-book/messages/financial-request";
import type { RetainedRecoveryView } from "../../../requests/recovery-view";
import type { RetainedScope } from "../../../requests/retained-journal";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { OperationRecoveryWorkspace } from "../../money/operation-recovery-workspace";
import { BillingRequestSummary } from "./billing-request-summary";

export interface BillingRecoveryEntryProps {
  runtime: FieldRuntime;
  onBack(): void;
}

/** Settles the member's billing request whose outcome is open. */
export function BillingRecoveryEntry({ runtime, onBack }: BillingRecoveryEntryProps) {
  const lease = useSnapshot(runtime.session);
  return lease && <RecoveryOf key={lease.leaseId} {...{ runtime, onBack }} scope={lease} />;
}

function RecoveryOf({ runtime, scope, onBack }: BillingRecoveryEntryProps & { scope: RetainedScope }) {
  const controller = useOwned(() => runtime.billingRecovery(scope));
  return <BillingRecovery controller={controller} onBack={onBack} />;
}

export interface BillingRecoveryProps {
  controller: RetainedRecoveryView<FinancialReceipt>;
  onBack(): void;
}

export function BillingRecovery({ controller, onBack }: BillingRecoveryProps) {
  return (
    <OperationRecoveryWorkspace
      controller={controller}
      onBack={onBack}
      requestSummary={summaryOf}
      emptyMessage="No retained billing request for this account on this phone."
    />
  );
}

const summaryOf = (bytes: string) => <BillingRequestSummary bytes={bytes} />;
