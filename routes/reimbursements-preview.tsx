import { ReimbursementWorkspace } from "../src/screens/sample-money/reimbursement-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function Reimbursements() {
  return (
    <SampleRoute
      title="Driver reimbursements"
      unavailable="Local reimbursements are unavailable in a connected build."
      link="money"
    >
      {(sourceId) => <ReimbursementWorkspace mode="office" initialSourceId={sourceId} />}
    </SampleRoute>
  );
}
