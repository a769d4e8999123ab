import { ExpenseWorkspace } from "../src/screens/sample-cost/expense-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function ExpensesPreview() {
  return (
    <SampleRoute
      title="Trip expenses"
      unavailable="Local expense workflow is unavailable in a connected build."
    >
      {() => <ExpenseWorkspace />}
    </SampleRoute>
  );
}
