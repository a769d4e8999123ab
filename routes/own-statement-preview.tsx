import { StatementWorkspace } from "../src/screens/sample-money/statement-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function OwnStatementPreview() {
  return (
    <SampleRoute
      title="Your cash statement"
      unavailable="Local statements are unavailable in a connected build."
    >
      {() => <StatementWorkspace mode="driver" />}
    </SampleRoute>
  );
}
