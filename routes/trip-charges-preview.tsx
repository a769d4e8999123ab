import { ChargeWorkspace } from "../src/screens/sample-cost/charge-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function TripChargesPreview() {
  return (
    <SampleRoute title="Trip charges" unavailable="Local trip charges are unavailable in a connected build.">
      {() => <ChargeWorkspace />}
    </SampleRoute>
  );
}
