/*
 * Connects the company's catalogue to the frame that company screens share. The hook calls the
 * function below to build a reader and an editor for a signed-in company, and the records are
 * shown once the connection has them open. Until then the frame gets no children and explains the
 * situation itself.
 */
import { createSessionCatalogueBinding } from "../../../catalogue/catalogue-binding";
import { sqlCatalogueJournal } from "../../../catalogue/catalogue-journal";
import { CompanyScreen } from "../company-screen";
import { useCompanySaves, type CompanySaves, type CompanySavesProps } from "../use-company-saves";
import { createCatalogueEditor } from "./catalogue-editor";
import { createCatalogueReader } from "./catalogue-reader";
import { CompanyRecords } from "./company-records";

const SAMPLE = {
  text: "Use the sample catalogue to try the workflow. No company account is connected.",
  action: "Open sample catalogue",
  route: "/catalogue",
} as const;

/** The catalogue of the company that was opened in the account. */
export function CompanyCatalogueScreen(props: CompanySavesProps) {
  const connection = useCompanySaves(props, openRecords);
  return (
    <CompanyScreen
      title="Company records"
      intro="Manage customers, delivery sites, trucks and materials. Internet and current company access are required."
      account={props.account}
      connection={connection}
      sample={SAMPLE}
      failure="Unable to open company records. Check your account again."
    >
      {connection?.opened && <CompanyRecords {...connection.opened} />}
    </CompanyScreen>
  );
}

/**
 * The reader and the editor are built on one binding, so the list and the form follow the same
 * save workflow. The caller gets the binding's dispose along with them, to end that shared
 * workflow.
 */
function openRecords({ signIn, journals, newId }: CompanySaves) {
  const binding = createSessionCatalogueBinding({
    ...signIn,
    store: (scope) => sqlCatalogueJournal(journals, scope),
  });
  const { controller, scope, dispose } = binding;
  const reader = createCatalogueReader(binding);
  const editor = createCatalogueEditor({ controller, companyId: scope.companyId, newId });
  return { reader, editor, open: reader.open, dispose };
}
