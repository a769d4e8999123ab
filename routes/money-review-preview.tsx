import { MoneyReviewWorkspace } from "../src/screens/sample-cost/money-review-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function MoneyReviewPreview() {
  return (
    <SampleRoute title="Money review" unavailable="Local Money review is unavailable in a connected build.">
      {() => <MoneyReviewWorkspace />}
    </SampleRoute>
  );
}
