import { useRouter } from "expo-router";
import { sessionController } from "../../../session/app-session";
import type { SessionController } from "../../../session/session-controller";
import { Action } from "../../../ui/frames/action";
import { LiveText } from "../../../ui/frames/live-text";
import { Screen } from "../../../ui/frames/screen";
import { companyApi, type CompanyApi } from "../company-api";
import { useCompanyConnection } from "../use-company-connection";
import { connectedTeamPort } from "./connected-team-port";
import { TeamManagement } from "./team-management";

export interface CompanyTeamScreenProps {
  account?: SessionController;
  /** None in a preview build. */
  api?: CompanyApi | undefined;
}

const OWNERS = ["owner"] as const;

/** The team of the company that its owner has opened in the account. */
export function CompanyTeamScreen({ account = sessionController, api = companyApi }: CompanyTeamScreenProps) {
  const router = useRouter();
  const { company, opened: port } = useCompanyConnection({
    account,
    api,
    roles: OWNERS,
    open: async ({ companyId }, reached) =>
      connectedTeamPort({ ...reached, company: companyId, getToken: account.getToken }),
  });

  const noCompany = api
    ? "Open your account and choose a company where you are the Owner."
    : "Use the sample team preview. No company account is connected.";
  return (
    <Screen title="Team" subtitle={company?.companyName ?? "Owner access required"}>
      <LiveText>{company ? "" : noCompany}</LiveText>
      {port && <TeamManagement port={port} preview={false} />}
      {/* Back to the account that led here, not to a second one above it. */}
      <Action onPress={() => router.dismissTo(api ? "/account" : "/team")}>
        {api ? "Back to your account" : "Open sample team"}
      </Action>
    </Screen>
  );
}
