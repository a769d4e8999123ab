import { ReceiptWorkspace } from "../src/screens/sample-money/receipt-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CustomerReceiptsPreview() {
  return (
    <SampleRoute
      title="Customer receipts"
      unavailable="Local customer receipts are unavailable in a connected build."
    >
      {() => <ReceiptWorkspace />}
    </SampleRoute>
  );
}
