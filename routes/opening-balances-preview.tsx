import { OpeningWorkspace } from "../src/screens/sample-money/opening-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function OpeningBalances() {
  return (
    <SampleRoute title="Opening balances" unavailable="Local openings are unavailable in a connected build.">
      {() => <OpeningWorkspace owner />}
    </SampleRoute>
  );
}
