import { previewSettings } from "../../../session/settings";
import { TourAgain } from "../../../ui/account/help-panel";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { driversOf, sampleDriver, workspaceCompanies } from "../../../workspaces/sample-company/accounts";
import { SampleSignIn } from "../../sample-sign-in";
import { FieldAccountPanel, type AccountScreenProps } from "./account-screens";

type OfRuntime = Pick<AccountScreenProps, "runtime">;

/** The account of a preview build: made-up people, who need neither a password nor a connection. */
export function SampleAccount({ runtime, entry }: AccountScreenProps) {
  const lease = useSnapshot(runtime.session);
  return (
    <DetailScreen title="Field account" subtitle="Sample accounts on this phone">
      <LocalNotice title="Sample access only">
        Sample sign-in and sample offline unlock do not authenticate a real user. An online download creates
        an eight-hour sample local grant; signing out disables it and preserves original reports.
      </LocalNotice>
      <Connection runtime={runtime} />
      <FieldAccountPanel
        runtime={runtime}
        entry={entry}
        preview
        sampleCode={previewSettings.workspaceAuthenticatorCode}
        signIn={<SampleSignIn {...runtime} />}
      />
      <Heading>Reopen downloaded sample work</Heading>
      <Words>
        Sample local unlock works without a connection only while a previous Driver download grant remains
        valid. It does not bypass company sign-in for syncing.
      </Words>
      <OfflineUnlocks runtime={runtime} />
      <TourAgain lease={lease} />
    </DetailScreen>
  );
}

/** Tries out what happens without signal. */
function Connection({ runtime: { availability } }: OfRuntime) {
  const { foreground, online } = useSnapshot(availability);
  return (
    <>
      <ReceiptAction quiet onPress={() => availability.set({ foreground, online: !online })}>
        {online ? "Simulate offline" : "Restore sample connection"}
      </ReceiptAction>
      <Words>
        {online
          ? "Local service available · No internet request"
          : "Offline simulation · Only previously downloaded work is available"}
      </Words>
    </>
  );
}

function OfflineUnlocks({ runtime: { field, session } }: OfRuntime) {
  const busy = useSnapshotPart(field, (snapshot) => snapshot.busy);
  const lease = useSnapshot(session);
  const isOfficeAtWork = lease !== null && lease.role !== "driver";
  return workspaceCompanies.flatMap(({ id: companyId, name }) =>
    driversOf(companyId).map(({ id: userId, label }) => (
      <ReceiptAction
        key={`${companyId}/${userId}`}
        opens
        sharedWords="Sample offline unlock · "
        disabled={busy || isOfficeAtWork}
        onPress={() => void field.unlock({ companyId, userId })}
      >
        {["Sample offline unlock", userId !== sampleDriver.id && label, name].filter(Boolean).join(" · ")}
      </ReceiptAction>
    )),
  );
}
