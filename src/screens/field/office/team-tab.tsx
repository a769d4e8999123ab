import { useRouter } from "expo-router";
import { useMemo } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { companyApi, type CompanyApi } from "../../company/company-api";
import { connectedTeamPort } from "../../company/team/connected-team-port";
import { TeamManagement } from "../../company/team/team-management";
import type { TeamPort } from "../../company/team/team-port";

export interface TeamTabProps {
  runtime: Pick<FieldRuntime, "account">;
  companyId: string;
  /** None in a preview build. */
  api?: CompanyApi | undefined;
}

/** The owner's tab for the people of the company. */
export function TeamTab({ runtime, companyId, api = companyApi }: TeamTabProps) {
  const router = useRouter();
  const port = useMemo(() => teamPort(runtime, companyId, api), [runtime, companyId, api]);
  if (port) return <TeamManagement port={port} preview={false} />;
  return (
    <>
      <Words>The sample team lives in its own preview.</Words>
      <ReceiptAction opens onPress={() => router.push("/team")}>
        Open sample team
      </ReceiptAction>
    </>
  );
}

/** The company's team, asked for as the user of the workspace; undefined in a preview build. */
export function teamPort(
  { account }: TeamTabProps["runtime"],
  companyId: string,
  api = companyApi,
): TeamPort | undefined {
  const { getToken, distrust } = account;
  return api && connectedTeamPort({ ...api, company: companyId, getToken, distrust });
}
