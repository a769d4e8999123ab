import { FuelCorrectionWorkspace } from "../src/screens/sample-cost/fuel-correction-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function FuelCorrectionsPreview() {
  return (
    <SampleRoute
      title="Fuel corrections"
      unavailable="Local fuel corrections are unavailable in a connected build."
      link="cost"
    >
      {(sourceId) => <FuelCorrectionWorkspace initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
