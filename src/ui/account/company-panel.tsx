/*
 * Shows where a signed-in user stands with their companies and offers the ways onward.
 * `CompanyPanel` decides on the snapshot's kind; a chosen company goes to `OpenCompany`, which
 * offers buttons by role, preview and whether a workspace can be opened. Choosing and refreshing
 * go to `access`, whose promise is not awaited: the outcome arrives as a new `snapshot` from the
 * parent, so `snapshot` must belong to the same `access`.
 */
import { router } from "expo-router";
import { Text } from "react-native";
import type { AccessController, AccessSnapshot, CompanyMembership } from "../../session/access";
import { ROLE_NAMES } from "../../team/team-names";
import type { CompanyRole } from "../../team/team-records";
import { Card } from "../frames/card";
import { LiveText } from "../frames/live-text";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Heading, Words } from "../frames/words";
import { useScheme } from "../theme/scheme";

export interface CompanyPanelProps {
  access: AccessController;
  /** What the controller shows now. */
  snapshot: AccessSnapshot;
  /**
   * Marks the company as a sample and hides the buttons for company records and team, which leave
   * this panel by route.
   */
  preview: boolean;
  /** Leads into the workspace of the chosen company. */
  openWorkspace?: (() => void) | undefined;
  /** The roles that have a workspace to open. */
  workspaceRoles: readonly CompanyRole[];
  workspaceLabel: string;
}

/** The companies of a user who is signed in, and the one that was chosen. */
export function CompanyPanel(props: CompanyPanelProps) {
  const { access, snapshot } = props;
  switch (snapshot.kind) {
    // A single company is not opened by itself; its button merely becomes the primary one.
    case "choose_company":
      return (
        <>
          <Heading>Choose your company</Heading>
          {snapshot.companies.map(({ companyId, companyName }) => (
            <Card key={companyId}>
              <CompanyName>{companyName}</CompanyName>
              <ReceiptAction
                primary={snapshot.companies.length === 1}
                opens
                accessibilityLabel={`Open ${companyName}`}
                onPress={() => void access.select(companyId)}
              >
                Open company
              </ReceiptAction>
            </Card>
          ))}
        </>
      );
    case "ready":
      return <OpenCompany {...props} company={snapshot.company} />;
    case "checking":
      return <LiveText>Checking company access…</LiveText>;
    case "no_access":
      return (
        <LiveText>No company access. Ask the company owner to check your membership or invitation.</LiveText>
      );
    // Takes `signed_out`, `mfa_required` and `unavailable`, and would take a new kind too without
    // a type error.
    default:
      return <LiveText>Company access could not be confirmed. Check your session again.</LiveText>;
  }
}

/**
 * With a workspace, a role that may open it gets it as the primary button and the records button
 * is an ordinary one; without a workspace, the records button is primary. Example: outside the
 * preview, an owner without `openWorkspace` gets records, team and the choice of another company,
 * while a driver gets only the last.
 */
function OpenCompany(props: CompanyPanelProps & { company: CompanyMembership }) {
  const { access, company, preview, openWorkspace, workspaceRoles, workspaceLabel } = props;
  const { companyName, role } = company;
  return (
    <>
      <CompanyName>{companyName}</CompanyName>
      <Words>{`${ROLE_NAMES[role]} access${preview ? " · Sample" : ""}`}</Words>
      <Words>
        {openWorkspace
          ? "Signed in. Open your trips, reviews and money."
          : "Signed in. Trips and deliveries are in Field work; balances are in Money."}
      </Words>
      {openWorkspace &&
        (workspaceRoles.includes(role) ? (
          <ReceiptAction primary onPress={openWorkspace}>
            {workspaceLabel}
          </ReceiptAction>
        ) : (
          <Words>Office financial actions are unavailable for this driver account.</Words>
        ))}
      {!preview && role !== "driver" && (
        <ReceiptAction primary={!openWorkspace} opens onPress={() => open("/company-catalogue")}>
          Open company records
        </ReceiptAction>
      )}
      {!preview && role === "owner" && (
        <ReceiptAction opens onPress={() => open("/company-team")}>
          Manage team and Drivers
        </ReceiptAction>
      )}
      <ReceiptAction quiet onPress={() => void access.refresh()}>
        Choose another company
      </ReceiptAction>
    </>
  );
}

function CompanyName({ children }: { children: string }) {
  useScheme();
  return <Text style={officeStyles.section}>{children}</Text>;
}

/**
 * The narrow type lets a misspelt route fail the type check.
 */
const open = (route: "/company-catalogue" | "/company-team") => router.push(route);
