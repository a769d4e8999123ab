import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import { Text } from "react-native";
import { fieldRuntimeOwner } from "../../field/runtime/app-field-runtime";
import type { FieldRuntime } from "../../field/runtime/field-runtime";
import type { FieldRuntimeOwner } from "../../field/runtime/runtime-owner";
import { previewSettings } from "../../session/settings";
import { SessionContent } from "../../ui/account/session-content";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { officeStyles } from "../../ui/frames/office-styles";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { HomeBackProvider } from "../../ui/home-back";
import { useScheme } from "../../ui/theme/scheme";
import { useSnapshot, useSnapshotPart } from "../../ui/use-snapshot";
import { workspaceAccounts } from "../../workspaces/sample-company/accounts";
import { DriverFieldWorkspace } from "./driver/driver-field-workspace";

/** The way into field work on this device. It leads drivers to theirs. */
export function FieldWorkspace() {
  useScheme();
  const [owner] = useState(() => fieldRuntimeOwner());
  if (owner) return <OwnedFieldWorkspace owner={owner} />;
  return (
    <DetailScreen title="Field work">
      <Text style={officeStyles.body}>Field work is unavailable in this build.</Text>
    </DetailScreen>
  );
}

function OwnedFieldWorkspace({ owner }: { owner: FieldRuntimeOwner }) {
  const { runtime } = owner;
  const [isOpen, setOpen] = useState(owner.initialized);
  const [failure, setFailure] = useState("");
  useFocusEffect(useCallback(() => runtime.leaveField, [runtime]));

  async function open() {
    try {
      await initialize(owner);
      setOpen(true);
    } catch {
      setFailure(
        "This phone’s saved trips and photos could not be opened safely. Keep the app installed and contact support; nothing has been deleted.",
      );
    }
  }
  if (isOpen) {
    return (
      <HomeBackProvider>
        <FieldAccount runtime={runtime} />
      </HomeBackProvider>
    );
  }
  return (
    <DetailScreen title="Field work" subtitle="Trips, delivery reports and reviews">
      <LiveText>{failure}</LiveText>
      <ReceiptAction primary disabled={failure !== ""} onPress={() => void open()}>
        Open local field workspace
      </ReceiptAction>
    </DetailScreen>
  );
}

/** Once in a run of the app, whichever screen comes first. */
async function initialize(owner: FieldRuntimeOwner) {
  await owner.runtime.initialize();
  await owner.runtime.account.restore();
  owner.initialized = true;
}

function FieldAccount({ runtime }: { runtime: FieldRuntime }) {
  const { account, field } = runtime;
  const hasGrant = useSnapshotPart(field, ({ grant }) => grant !== null);
  const message = useSnapshotPart(field, (snapshot) => snapshot.message);
  const { busy } = useSnapshot(account);
  if (hasGrant) return <DriverFieldWorkspace runtime={runtime} onAccount={() => field.lock()} />;
  return (
    <DetailScreen title="Field account" subtitle="Sample accounts on this phone">
      <SessionContent
        controller={account}
        preview
        sampleCode={previewSettings.workspaceAuthenticatorCode}
        workspaceRoles={["driver"]}
        workspaceLabel="Open field work"
        openWorkspace={() => void field.download()}
        signIn={workspaceAccounts.map(({ id, label, email }) => (
          <ReceiptAction
            key={id}
            disabled={busy}
            onPress={() => void account.signin("email", email, previewSettings.workspacePassword)}
          >
            {label}
          </ReceiptAction>
        ))}
      />
      <LiveText>{message}</LiveText>
    </DetailScreen>
  );
}
