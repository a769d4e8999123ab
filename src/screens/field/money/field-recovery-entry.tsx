import { useState } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { parseOperationRequest, type OperationReceipt } from "../../../money-book/messages/operation-request";
import type { RetainedRecoveryView } from "../../../requests/recovery-view";
import type { RetainedScope } from "../../../requests/retained-journal";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { OperationRecoveryWorkspace } from "../../money/operation-recovery-workspace";
import { FieldProofs } from "./field-proofs";
import { useReportOf } from "./use-report-of";

export interface FieldRecoveryEntryProps {
  runtime: FieldRuntime;
  onBack(): void;
}

/** Settles the member's request about trips' costs or drivers' money whose outcome is open. */
export function FieldRecoveryEntry({ runtime, onBack }: FieldRecoveryEntryProps) {
  const lease = useSnapshot(runtime.session);
  return lease && <RecoveryOf key={lease.leaseId} runtime={runtime} scope={lease} onBack={onBack} />;
}

function RecoveryOf({ runtime, scope, onBack }: FieldRecoveryEntryProps & { scope: RetainedScope }) {
  const controller = useOwned(() => runtime.financialRecovery(scope));
  return <FieldFinancialRecovery runtime={runtime} controller={controller} onBack={onBack} />;
}

export interface FieldFinancialRecoveryProps extends FieldRecoveryEntryProps {
  controller: RetainedRecoveryView<OperationReceipt>;
}

/** Only who has seen the photos of an expense again may send its approval again. */
export function FieldFinancialRecovery({ runtime, controller, onBack }: FieldFinancialRecoveryProps) {
  const { phase, journal } = useSnapshot(controller);
  const bytes = journal?.pending?.bytes;
  const expenseId = bytes === undefined ? undefined : approvedExpense(bytes);
  const report = useReportOf(runtime, expenseId);
  /** What was seen for one request says nothing about the next. */
  const [seen, setSeen] = useState<{ bytes: string | undefined; photoIds: readonly string[] }>();
  const photoIds = seen?.bytes === bytes ? seen?.photoIds : undefined;
  const isSeen = report?.claim.evidence.every(({ id }) => photoIds?.includes(id)) === true;
  return (
    <OperationRecoveryWorkspace
      controller={controller}
      onBack={onBack}
      retryAllowed={expenseId === undefined || isSeen}
      evidence={
        report && (
          <FieldProofs
            key={bytes}
            financial
            runtime={runtime}
            row={report}
            busy={phase !== "retry_ready"}
            onViewed={(ids) => setSeen({ bytes, photoIds: ids })}
          />
        )
      }
    />
  );
}

function approvedExpense(bytes: string): string | undefined {
  const { command } = parseOperationRequest(JSON.parse(bytes));
  return command.kind === "review" && command.decision === "approved" ? command.expenseId : undefined;
}
