import { CostRecordsWorkspace } from "../src/screens/sample-cost/cost-records-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CostRecordsPreview() {
  return (
    <SampleRoute
      title="Current cost records"
      unavailable="Local cost records are unavailable in a connected build."
    >
      {() => <CostRecordsWorkspace />}
    </SampleRoute>
  );
}
