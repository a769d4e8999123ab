import { EvaluationWorkspace } from "../src/screens/evaluation/evaluation-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function FinancialEvaluationPreview() {
  return (
    <SampleRoute
      title="Financial workflow evaluation"
      unavailable="Local financial evaluation is unavailable in a connected build."
    >
      {() => <EvaluationWorkspace />}
    </SampleRoute>
  );
}
