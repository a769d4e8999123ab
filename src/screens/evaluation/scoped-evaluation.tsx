import { useState } from "react";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { RetainedScope } from "../../requests/retained-journal";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { WayBack } from "../../ui/frames/way-back";
import { useOwned } from "../../ui/use-owned";
import type { EvaluationRuntime } from "../../workspaces/evaluation/evaluation";
import { evaluationRecords } from "../../workspaces/evaluation/fixtures";
import { LocalAction } from "../local-operations/local-action";
import { SourceRecordWorkspace } from "../money/source-record-workspace";

export interface ScopedEvaluationProps {
  runtime: Pick<EvaluationRuntime, "navigation" | "action">;
  scope: RetainedScope;
}

/** The records of the evaluation as one member sees them, and what that member does with one. */
export function ScopedEvaluation({ runtime, scope }: ScopedEvaluationProps) {
  const navigation = useOwned(() => runtime.navigation(scope));
  const [selection, setSelection] = useState<SourceSelection | null>(null);
  const [intent, setIntent] = useState<ActionIntent | null>(null);

  if (intent) {
    return <LocalAction operations={runtime} scope={scope} intent={intent} onBack={() => setIntent(null)} />;
  }
  if (selection) {
    return (
      <WayBack label="Back to evaluation records" onPress={() => setSelection(null)}>
        <SourceRecordWorkspace controller={navigation} selection={selection} onAction={setIntent} />
      </WayBack>
    );
  }
  return (
    <DetailScreen title="Evaluation records" subtitle="Current records, action forms and original recovery">
      <LocalNotice title="All saves stay on this device">
        Use the evaluation controls to try access changes or an interrupted save. After an interruption, open
        a record and check the retained original request. Changing a scenario never resends it.
      </LocalNotice>
      {evaluationRecords.map(({ view, sourceId, label }) => (
        <ReceiptAction key={sourceId} opens onPress={() => setSelection({ view, sourceId })}>
          {label}
        </ReceiptAction>
      ))}
    </DetailScreen>
  );
}
