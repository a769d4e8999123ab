import { WriteOffWorkspace } from "../src/screens/sample-money/write-off-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function WriteOffHistory() {
  return (
    <SampleRoute
      title="Write-off history"
      unavailable="Local adjustments are unavailable in a connected build."
    >
      {() => <WriteOffWorkspace owner={false} />}
    </SampleRoute>
  );
}
