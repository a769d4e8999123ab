import { ChargeCorrectionWorkspace } from "../src/screens/sample-cost/charge-correction-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function ChargeCorrectionsPreview() {
  return (
    <SampleRoute
      title="Charge corrections"
      unavailable="Local charge corrections are unavailable in a connected build."
    >
      {() => <ChargeCorrectionWorkspace />}
    </SampleRoute>
  );
}
