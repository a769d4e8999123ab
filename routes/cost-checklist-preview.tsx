import { ChecklistWorkspace } from "../src/screens/sample-cost/checklist-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CostChecklistPreview() {
  return (
    <SampleRoute
      title="Cost checklist"
      unavailable="Local cost checklist is unavailable in a connected build."
      link="cost"
    >
      {(sourceId) => <ChecklistWorkspace initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
