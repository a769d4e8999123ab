import { use } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { parseOperationRequest } from "../../../money-book/messages/operation-request";
import type { ActionIntent } from "../../../money-book/messages/source-actions";
import { parsePesos } from "../../../money-book/money";
import type { RetainedScope } from "../../../requests/retained-journal";
import type { ActionPatch } from "../../../requests/source-actions/action-draft";
import type { SourceActionWorkflow } from "../../../requests/source-actions/source-action";
import { AlertText } from "../../../ui/frames/alert-text";
import { Line } from "../../../ui/frames/words";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { SourceActionWorkspace } from "../../money/source-action-workspace";
import { FieldProofs } from "../drivers-reports/field-proofs";
import { useDriverNames } from "../drivers-reports/use-driver-names";
import { useReportOf } from "../drivers-reports/use-report-of";
import { PaymentsAlike } from "../entered-twice/payments-alike";
import { SentTwiceContext } from "../entered-twice/sent-twice";
import { FieldRecoveryEntry } from "../open-requests/field-recovery-entry";
import { OtherWork } from "../open-requests/other-work";
import { OwnOrCompanyCash } from "./own-or-company-cash";

export interface FieldFinancialActionProps {
  runtime: FieldRuntime;
  intent: ActionIntent;
  /** The entries that an earlier step has made known already. */
  known?: ActionPatch | undefined;
  onBack(): void;
}

/** One action of the office on a record of trips' costs or drivers' money. */
export function FieldFinancialAction(props: FieldFinancialActionProps) {
  const lease = useSnapshot(props.runtime.session);
  return lease && <ActionOf key={lease.leaseId} {...props} scope={lease} />;
}

function ActionOf(props: FieldFinancialActionProps & { scope: RetainedScope }) {
  const { runtime, scope, intent, known, onBack } = props;
  const action = useOwned(() => runtime.financialAction(scope, intent, known));
  const detail = useSnapshotPart(action, ({ bundle }) => bundle?.detail);
  const expense = intent.action === "review" && detail?.view === "expense" && detail.expense;
  return (
    <SourceActionWorkspace
      controller={action}
      onBack={onBack}
      evidence={
        <>
          <ExpenseReporter runtime={runtime} action={action} />
          <ActionProofs runtime={runtime} action={action} />
        </>
      }
      recoveryWorkspace={<ActionRecovery runtime={runtime} action={action} />}
      OtherWork={OtherWork}
      warnings={
        <>
          <TwiceInBook runtime={runtime} action={action} />
          {expense && <OwnOrCompanyCash runtime={runtime} expense={expense} />}
        </>
      }
    />
  );
}

interface PartOfAction {
  runtime: FieldRuntime;
  action: SourceActionWorkflow;
}

/** Drawn only once something was sent: before, there is nothing to ask about. */
function ActionRecovery({ runtime, action }: PartOfAction) {
  return <FieldRecoveryEntry runtime={runtime} askedId={action.sentId()} onBack={action.leaveRecovery} />;
}

/**
 * Warns of money that would be in the book twice. The driver may have sent a report twice, and the office may have
 * entered a payment or its handover when the driver brought it.
 */
function TwiceInBook({ runtime, action }: PartOfAction) {
  const sentTwice = use(SentTwiceContext).get(action.intent.sourceId) ?? "";
  const detail = useSnapshotPart(action, ({ bundle }) => bundle?.detail);
  const confirmation = useSnapshotPart(action, (snapshot) => snapshot.confirmation);
  const handover = confirmation && handoverIn(confirmation.bytes);
  if (handover) {
    return (
      <PaymentsAlike
        runtime={runtime}
        payer={{ view: "driver", subjectId: handover.driverId }}
        amountCentavos={parsePesos(handover.amountPesos)}
        paidOn={handover.occurredDate}
        advice="If it is the same money, go back."
      />
    );
  }
  if (detail?.view !== "collection") return <AlertText>{sentTwice}</AlertText>;
  const { customer, amountCentavos, receivedDate } = detail.source;
  return (
    <PaymentsAlike
      {...{ runtime, amountCentavos }}
      payer={{ view: "customer", subjectId: customer.id }}
      paidOn={receivedDate}
      advice="If it is the same money, reject this report."
      otherwise={sentTwice}
    />
  );
}

/** The cash that the user is about to record as brought by a driver. */
function handoverIn(bytes: string) {
  const { command } = parseOperationRequest(JSON.parse(bytes));
  return command.kind === "record-driver-cash" && command.action === "handover" ? command : undefined;
}

/** Names the driver who reported an expense, and may be owed the money. A collection names its driver itself. */
function ExpenseReporter({ runtime, action }: PartOfAction) {
  const { view, sourceId } = action.intent;
  const report = useReportOf(runtime, view === "expense" ? sourceId : undefined, undefined);
  const names = useDriverNames(runtime, (known) => report !== undefined && !known.has(report.authorId));
  const name = names.get(report?.authorId ?? "");
  return name !== undefined && <Line>{`Reported by ${name}`}</Line>;
}

/** The photos of the report that an expense came from. */
function ActionProofs({ runtime, action }: PartOfAction) {
  const context = useSnapshotPart(action, ({ bundle }) => bundle?.context);
  const isEditing = useSnapshotPart(action, ({ phase }) => phase === "editing");
  const attachments = context?.attachments ?? [];
  const report = useReportOf(runtime, attachments.length > 0 ? action.intent.sourceId : undefined, context);
  if (!context || !report) return null;
  return (
    <FieldProofs
      financial
      runtime={runtime}
      row={report}
      busy={!isEditing}
      onViewed={(photoIds) => {
        for (const { id } of attachments) action.viewed(id, context, photoIds.includes(id));
      }}
    />
  );
}
