import { FollowUpWorkspace } from "../src/screens/sample-money/follow-up-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function FinancialFollowUp() {
  return (
    <SampleRoute
      title="Financial follow-up"
      unavailable="Local financial follow-up is unavailable in a connected build."
    >
      {() => <FollowUpWorkspace />}
    </SampleRoute>
  );
}
