import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { FinancialReceipt } from "../../../money-book/messages/financial-request";
import type { RetainedRecoveryView } from "../../../requests/recovery-view";
import type { RetainedScope } from "../../../requests/retained-journal";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { BillingRequestSummary } from "../../money/billing-request-summary";
import { OperationRecoveryWorkspace } from "../../money/operation-recovery-workspace";

export interface BillingRecoveryEntryProps extends Pick<BillingRecoveryProps, "askedId"> {
  runtime: FieldRuntime;
  onBack(): void;
}

/** Settles the member's billing request whose outcome is open. */
export function BillingRecoveryEntry(props: BillingRecoveryEntryProps) {
  const lease = useSnapshot(props.runtime.session);
  return lease && <RecoveryOf key={lease.leaseId} {...props} scope={lease} />;
}

function RecoveryOf({ runtime, scope, ...recovery }: BillingRecoveryEntryProps & { scope: RetainedScope }) {
  const controller = useOwned(() => runtime.billingRecovery(scope));
  return <BillingRecovery {...recovery} controller={controller} />;
}

export interface BillingRecoveryProps {
  controller: RetainedRecoveryView<FinancialReceipt>;
  /** The request that the user comes to ask about, where it is known. */
  askedId?: string | null;
  onBack(): void;
}

export function BillingRecovery(props: BillingRecoveryProps) {
  return (
    <OperationRecoveryWorkspace
      {...props}
      requestSummary={summaryOf}
      emptyMessage="No retained billing request for this account on this phone."
    />
  );
}

const summaryOf = (bytes: string) => <BillingRequestSummary bytes={bytes} />;
