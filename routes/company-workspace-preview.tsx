export { CompanyWorkspacePreview as default } from "../src/screens/company-workspace/company-workspace-preview";
