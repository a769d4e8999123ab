import { StatementWorkspace } from "../src/screens/sample-money/statement-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CustomerStatementsPreview() {
  return (
    <SampleRoute
      title="Customer statements"
      unavailable="Local statements are unavailable in a connected build."
    >
      {() => <StatementWorkspace mode="customer" />}
    </SampleRoute>
  );
}
