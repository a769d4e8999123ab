import { WriteOffWorkspace } from "../src/screens/sample-money/write-off-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function WriteOffs() {
  return (
    <SampleRoute
      title="Customer write-offs"
      unavailable="Local adjustments are unavailable in a connected build."
    >
      {() => <WriteOffWorkspace owner />}
    </SampleRoute>
  );
}
