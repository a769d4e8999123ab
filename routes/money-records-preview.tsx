import { MoneyRecordsWorkspace } from "../src/screens/sample-money/money-records-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function MoneyRecordsPreview() {
  return (
    <SampleRoute
      title="Current money records"
      unavailable="Local money records are unavailable in a connected build."
    >
      {() => <MoneyRecordsWorkspace />}
    </SampleRoute>
  );
}
