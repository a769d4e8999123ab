/*
 * Connects the trip workspace to the company that is open in the account. The hook receives
 * openTrips, which builds the workspace from the sign-in and the journals, and hands back a
 * connection. CompanyScreen frames that connection, and the workspace is drawn only once the
 * connection has one opened.
 */
import { createSessionCatalogueBinding } from "../../../catalogue/catalogue-binding";
import { sqlCatalogueJournal } from "../../../catalogue/catalogue-journal";
import { sqlTripJournal } from "../../../trips/journal";
import { createSessionTripBinding } from "../../../trips/session-binding";
import { CompanyScreen } from "../company-screen";
import { useCompanySaves, type CompanySaves, type CompanySavesProps } from "../use-company-saves";
import { CompanyTripWorkspace } from "./company-trip-workspace";
import { createCompanyTripWorkspace } from "./trip-workspace";

const SAMPLE = {
  text: "Use the sample trip dispatch to try the workflow. No company account is connected.",
  action: "Open sample trip dispatch",
  route: "/trip-dispatch",
} as const;

/** The trips of the company that was opened in the account, as its office plans them. */
export function CompanyTripScreen(props: CompanySavesProps) {
  // openTrips lives outside the component, so the hook gets the same function on each render.
  const connection = useCompanySaves(props, openTrips);
  return (
    <CompanyScreen
      title="Company trips"
      intro="Create trip drafts, view or cancel operational trips and check previous saves. Internet and current company access are required. These actions do not confirm delivery or post charges."
      account={props.account}
      connection={connection}
      sample={SAMPLE}
      failure="Unable to open company trips. Check your account again."
    >
      {connection?.opened && <CompanyTripWorkspace workspace={connection.opened} />}
    </CompanyScreen>
  );
}

function openTrips({ signIn, journals, newId }: CompanySaves) {
  // Trips and catalogue share the sign-in and the journal source, but each binding opens its own
  // journal for the scope it is given. No driver directory is passed here.
  return createCompanyTripWorkspace({
    trips: createSessionTripBinding({ ...signIn, store: (scope) => sqlTripJournal(journals, scope) }),
    catalogue: createSessionCatalogueBinding({
      ...signIn,
      store: (scope) => sqlCatalogueJournal(journals, scope),
    }),
    newId,
  });
}
