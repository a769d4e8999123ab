import type { ActionIntent } from "../../money-book/messages/source-actions";
import type { RetainedScope } from "../../requests/retained-journal";
import { useOwned } from "../../ui/use-owned";
import type { LocalOperations } from "../../workspaces/local-operations/local-operations";
import { SourceActionWorkspace } from "../money/source-action-workspace";

export interface LocalActionProps {
  operations: Pick<LocalOperations, "action">;
  scope: RetainedScope;
  intent: ActionIntent;
  onBack(): void;
}

/** One action on a record of a company that is on this device alone. */
export function LocalAction({ operations, scope, intent, onBack }: LocalActionProps) {
  const controller = useOwned(() => operations.action(scope, intent));
  return <SourceActionWorkspace controller={controller} onBack={onBack} evidence={null} />;
}
