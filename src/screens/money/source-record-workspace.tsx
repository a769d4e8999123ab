import type { ReactNode } from "react";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { SourceNavigation, SourceSnapshot } from "../../requests/source-navigation";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import { sourceActionLabels } from "../../ui/kit/money-words";
import { MoneyScreen } from "../../ui/kit/money/money-screen";
import { useForegroundController } from "../../ui/use-foreground-controller";
import { useSnapshot } from "../../ui/use-snapshot";
import { OperationRecoveryWorkspace } from "./operation-recovery-workspace";
import { SourceDetailCard } from "./source-detail-card";
import { SourceRecords } from "./source-records";

export interface SourceRecordWorkspaceProps {
  controller: SourceNavigation;
  selection: SourceSelection;
  /** Called when the record was read again, and still allows this action. */
  onAction(intent: ActionIntent): void;
  /** Shown instead of this screen while the user settles a request. */
  recoveryWorkspace?: ReactNode;
}

/** One record of the company's money as it is now, and what can be done with it. */
export function SourceRecordWorkspace(props: SourceRecordWorkspaceProps) {
  const { controller, selection, onAction, recoveryWorkspace } = props;
  const { view, sourceId } = selection;
  const snapshot = useSnapshot(controller);
  const { phase, detail, actions, message } = isOf(snapshot, selection) ? snapshot : UNREAD;
  const read = () => void controller.select({ view, sourceId });
  useForegroundController(controller, { read, id: `${view}:${sourceId}` });

  if (phase === "recovery") {
    return (
      recoveryWorkspace ?? (
        <OperationRecoveryWorkspace controller={controller.recovery} onBack={controller.leaveRecovery} />
      )
    );
  }
  return (
    <MoneyScreen
      title="Source record"
      subtitle="Current details before an action"
      phase={phase}
      message={message}
      isAlert={ALERTS.includes(phase)}
      isQuiet={phase === "ready"}
      busy={phase === "loading" ? "Reading source record" : undefined}
    >
      {detail && (
        <SourceRecords detail={detail}>
          <SourceDetailCard detail={detail} />
        </SourceRecords>
      )}
      {phase === "pending" && (
        <ReceiptAction primary onPress={() => void controller.openRecovery()}>
          Open original request recovery
        </ReceiptAction>
      )}
      {detail && (
        <Words>
          Opening a workspace does not save a financial change. It reads the current record again before you
          can act.
        </Words>
      )}
      {detail && actions.length === 0 && (
        <Words>No action is available for this source in its current state.</Words>
      )}
      {actions.map((action, place) => (
        <ReceiptAction
          key={action}
          primary={place === 0}
          opens
          onPress={() => void controller.open(action, onAction)}
        >
          {sourceActionLabels[action]}
        </ReceiptAction>
      ))}
      <ReceiptAction quiet disabled={phase === "loading"} onPress={read}>
        Refresh source record
      </ReceiptAction>
    </MoneyScreen>
  );
}

const ALERTS: readonly SourceSnapshot["phase"][] = ["locked", "offline", "error", "pending", "changed"];

/**
 * Whether the snapshot belongs to this record: nothing of one is shown under another. As long as the controller has
 * read none, its message counts for each.
 */
function isOf({ selection: read }: SourceSnapshot, { view, sourceId }: SourceSelection): boolean {
  return !read || (read.view === view && read.sourceId === sourceId);
}

/** What is shown of a record that the controller doesn't hold yet. */
const UNREAD: SourceSnapshot = {
  phase: "idle",
  selection: null,
  detail: null,
  actions: [],
  message: "Select a source record.",
};
