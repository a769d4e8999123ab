/*
 * Switches between two pages: the sign-in with its choice of company, and the records of the
 * company that was opened. Both follow the session and the account's access through snapshots, so
 * a change in either is drawn at once. Opening stores the id of the current lease, and the records
 * show only while the live lease still has that id. If the lease is replaced or access stops being
 * ready, the next render falls back to the sign-in.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { previewSettings } from "../../session/settings";
import { SessionContent } from "../../ui/account/session-content";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LocalNotice } from "../../ui/frames/local-notice";
import { officeColors } from "../../ui/frames/office-styles";
import { Heading } from "../../ui/frames/words";
import { useScheme } from "../../ui/theme/scheme";
import { space } from "../../ui/theme/tokens";
import { useSnapshot } from "../../ui/use-snapshot";
import type { CompanyWorkspaceRuntime } from "../../workspaces/company-workspace/company-workspace";
import { SampleSignIn } from "../sample-sign-in";
import { CompanyWorkspaceRecords } from "./company-workspace-records";

/** The user and their company, and that company's records once they were opened. A new lease has to open them again. */
export function CompanyAccount({ runtime }: { runtime: CompanyWorkspaceRuntime }) {
  useScheme();
  const { account, session } = runtime;
  const lease = useSnapshot(session);
  const access = useSnapshot(account.access);
  // An id and not a flag: once lease A has given way to lease B, the stored A no longer matches,
  // and the records close without any clean-up.
  const [openedLeaseId, setOpenedLeaseId] = useState<string>();

  // False unless access is ready for the same company that the lease names, so records never stand
  // under another company's name.
  const company = access.kind === "ready" && access.company.companyId === lease?.companyId && access.company;
  if (lease && company && lease.leaseId === openedLeaseId && lease.role !== "driver") {
    return (
      <View style={[styles.page, { backgroundColor: officeColors.background }]}>
        <View style={[styles.company, { borderColor: officeColors.line }]}>
          <Heading small>{company.companyName}</Heading>
        </View>
        <CompanyWorkspaceRecords
          key={lease.leaseId}
          runtime={runtime}
          scope={lease}
          onAccount={() => setOpenedLeaseId(undefined)}
        />
      </View>
    );
  }
  return (
    <DetailScreen
      title="Company access"
      subtitle="Choose a sample identity, then verify and select a company"
    >
      <LocalNotice title="Made-up sign-in">
        These accounts and the sample authenticator code work only inside this local workspace. They are not
        real credentials.
      </LocalNotice>
      <SessionContent
        preview
        controller={account}
        sampleCode={previewSettings.workspaceAuthenticatorCode}
        signIn={<SampleSignIn {...runtime} />}
        openWorkspace={() => {
          // Read at the press rather than taken from the last render, so the id belongs to the
          // lease that holds now. Without a lease, or offline, the press opens nothing.
          const current = session.getSnapshot();
          if (current?.online) setOpenedLeaseId(current.leaseId);
        }}
      />
    </DetailScreen>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  company: { borderBottomWidth: 1, paddingHorizontal: space.lg, paddingVertical: space.sm },
});
