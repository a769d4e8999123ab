import { CashWorkspace } from "../src/screens/sample-money/cash-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function DriverCash() {
  return (
    <SampleRoute title="Your cash" unavailable="Local driver cash is unavailable in a connected build.">
      {() => <CashWorkspace mode="driver" />}
    </SampleRoute>
  );
}
