import { CashWorkspace } from "../src/screens/sample-money/cash-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CashReview() {
  return (
    <SampleRoute
      title="Driver cash"
      unavailable="Local driver cash is unavailable in a connected build."
      link="money"
    >
      {(sourceId) => <CashWorkspace mode="office" initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
