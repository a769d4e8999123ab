import { ReimbursementWorkspace } from "../src/screens/sample-money/reimbursement-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function Reimbursements() {
  return (
    <SampleRoute
      title="Your reimbursements"
      unavailable="Local reimbursements are unavailable in a connected build."
    >
      {() => <ReimbursementWorkspace mode="driver" />}
    </SampleRoute>
  );
}
