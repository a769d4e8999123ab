import { OpeningWorkspace } from "../src/screens/sample-money/opening-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function OpeningHistory() {
  return (
    <SampleRoute title="Opening history" unavailable="Local openings are unavailable in a connected build.">
      {() => <OpeningWorkspace owner={false} />}
    </SampleRoute>
  );
}
