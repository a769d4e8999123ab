import { StatementWorkspace } from "../src/screens/sample-money/statement-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function DriverStatementsPreview() {
  return (
    <SampleRoute
      title="Driver statements"
      unavailable="Local statements are unavailable in a connected build."
    >
      {() => <StatementWorkspace mode="office-driver" />}
    </SampleRoute>
  );
}
