/*
 * Connects the team screen to the company that is open in the account. useCompanyConnection is
 * given the Owner role and a way to open a port, and what it yields decides the page: with a port
 * the team can be managed, without a company a line of text says what to do. Without an api the
 * page points to the sample team instead.
 */
import { sessionController } from "../../../session/app-session";
import type { SessionController } from "../../../session/session-controller";
import { LiveText } from "../../../ui/frames/live-text";
import { Screen } from "../../../ui/frames/screen";
import { companyApi, type CompanyApi } from "../company-api";
import { useCompanyConnection } from "../use-company-connection";
import { WayToAccount } from "../way-to-account";
import { connectedTeamPort } from "./connected-team-port";
import { TeamManagement } from "./team-management";

export interface CompanyTeamScreenProps {
  account?: SessionController;
  /** None in a preview build. */
  api?: CompanyApi | undefined;
}

/**
 * Made once outside the component, so that every render passes the same array.
 */
const OWNERS = ["owner"] as const;
const SAMPLE = { action: "Open sample team", route: "/team" } as const;

/** The team of the company that its owner has opened in the account. */
export function CompanyTeamScreen({ account = sessionController, api = companyApi }: CompanyTeamScreenProps) {
  const { company, opened: port } = useCompanyConnection({
    account,
    api,
    roles: OWNERS,
    open: async ({ companyId }, reached) =>
      connectedTeamPort({
        ...reached,
        company: companyId,
        getToken: account.getToken,
        distrust: account.distrust,
      }),
  });

  const noCompany = api
    ? "Open your account and choose a company where you are the Owner."
    : "Use the sample team preview. No company account is connected.";
  // The company and the port are checked separately: the first gives the subtitle and empties the
  // notice, the second brings in the team.
  return (
    <Screen title="Team" subtitle={company?.companyName ?? "Owner access required"}>
      <LiveText>{company ? "" : noCompany}</LiveText>
      {port && <TeamManagement port={port} preview={false} />}
      <WayToAccount sample={api ? undefined : SAMPLE} />
    </Screen>
  );
}
