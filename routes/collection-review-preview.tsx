import { CollectionWorkspace } from "../src/screens/sample-money/collection-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function Collections() {
  return (
    <SampleRoute
      title="Collection review"
      unavailable="Local collections are unavailable in a connected build."
      link="money"
    >
      {(sourceId) => <CollectionWorkspace mode="office" initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
