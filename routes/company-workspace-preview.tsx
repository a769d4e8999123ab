import { CompanyWorkspacePreview } from "../src/screens/company-workspace/company-workspace-preview";
import { SampleRoute } from "../src/screens/sample-workspace/sample-route";

export default function CompanyWorkspace() {
  return (
    <SampleRoute
      title="Company workspace"
      unavailable="Local company samples are unavailable in a connected build."
    >
      {() => <CompanyWorkspacePreview />}
    </SampleRoute>
  );
}
