import { RefundWorkspace } from "../src/screens/sample-money/refund-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function Refunds() {
  return (
    <SampleRoute title="Customer refunds" unavailable="Local refunds are unavailable in a connected build.">
      {() => <RefundWorkspace mode="owner" />}
    </SampleRoute>
  );
}
