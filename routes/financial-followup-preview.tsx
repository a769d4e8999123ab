import { FollowUpWorkspace } from "../src/screens/money/follow-up-workspace";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";
import { cashDrivers, receiptCustomers, sampleExpenseOffice } from "../src/workspaces/sample-money/fixtures";
import { openExpenseController } from "../src/workspaces/sample-money/open-expense-controller";

export default function FinancialFollowUp() {
  return (
    <SampleRoute
      title="Financial follow-up"
      unavailable="Local financial follow-up is unavailable in a connected build."
    >
      {() => (
        <FollowUpWorkspace
          openBook={openExpenseController}
          office={sampleExpenseOffice}
          customers={receiptCustomers}
          drivers={cashDrivers}
        />
      )}
    </SampleRoute>
  );
}
