import { AllocationWorkspace } from "../src/screens/sample-money/allocation-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function PaymentAllocationPreview() {
  return (
    <SampleRoute
      title="Payment allocation"
      unavailable="Local payment allocation is unavailable in a connected build."
    >
      {() => <AllocationWorkspace />}
    </SampleRoute>
  );
}
