import { FuelWorkspace } from "../src/screens/sample-cost/fuel-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function FuelPreview() {
  return (
    <SampleRoute
      title="Fuel allocation"
      unavailable="Local fuel allocation is unavailable in a connected build."
      link="cost"
    >
      {(sourceId) => <FuelWorkspace initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
