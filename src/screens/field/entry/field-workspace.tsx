import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import type { FieldRuntimeOwner } from "../../../field/runtime/runtime-owner";
import { appEvents } from "../../../platform/app-events";
import { isSessionPreview } from "../../../session/settings";
import { KeepEnteredAccount } from "../../../ui/account/entered-account";
import { AlertText } from "../../../ui/frames/alert-text";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { HomeBackProvider } from "../../../ui/home-back";
import type { Opening } from "../../../ui/opening";
import { type } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { fieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { FieldAccount } from "./field-account";
import { createFieldOpening } from "./field-opening";
import { OpeningPage } from "./opening-page";

/** The front door of field work. On the home screen it opens by itself. */
export function FieldWorkspace({ home = false }: { home?: boolean }) {
  const [owner] = useState(ownerOfThisBuild);
  if (owner) return <OwnedFieldWorkspace owner={owner} home={home} />;
  return (
    <DetailScreen title={home ? "Pantrova" : "Field work"}>
      <Words>
        {home
          ? "This build is missing its company settings. Install a current build."
          : "Field work is unavailable in this build."}
      </Words>
    </DetailScreen>
  );
}

function ownerOfThisBuild(): FieldRuntimeOwner | null {
  try {
    return fieldRuntimeOwner(true);
  } catch {
    return null;
  }
}

export interface OwnedFieldWorkspaceProps {
  owner: FieldRuntimeOwner;
  home: boolean;
  isPreview?: boolean;
}

export function OwnedFieldWorkspace({ owner, home, isPreview = isSessionPreview }: OwnedFieldWorkspaceProps) {
  const [opening] = useState(() => createFieldOpening(owner, home, appEvents));
  const { isOpened } = useSnapshot(opening);
  useFocusEffect(useCallback(() => opening.visit(), [opening]));

  if (isOpened)
    return (
      <HomeBackProvider>
        <KeepEnteredAccount controller={owner.runtime.account}>
          <FieldAccount runtime={owner.runtime} home={home} isPreview={isPreview} />
        </KeepEnteredAccount>
      </HomeBackProvider>
    );
  return home ? (
    <OpeningHome opening={opening} />
  ) : (
    <ClosedFieldWork opening={opening} isPreview={isPreview} />
  );
}

function OpeningHome({ opening }: { opening: Opening }) {
  const { failure } = useSnapshot(opening);
  return <OpeningPage words="Opening Pantrova…" failure={failure} />;
}

function ClosedFieldWork({ opening, isPreview }: { opening: Opening; isPreview: boolean }) {
  const { isOpening, failure } = useSnapshot(opening);
  return (
    <DetailScreen title="Field work" subtitle="Trips, delivery reports and reviews">
      {isPreview ? (
        <LocalNotice title="Separate local samples">
          Try sample Driver and Office accounts with two companies. Reports and photos stay in a separate
          encrypted local workspace. No cloud service or real financial posting occurs.
        </LocalNotice>
      ) : (
        <Words>Reports and photos stay locked on this phone until the company confirms them.</Words>
      )}
      <AlertText style={type.body}>{failure}</AlertText>
      <ReceiptAction primary disabled={isOpening || failure !== ""} onPress={() => void opening.start()}>
        {isOpening
          ? "Opening field storage…"
          : isPreview
            ? "Open local field workspace"
            : "Open field workspace"}
      </ReceiptAction>
    </DetailScreen>
  );
}
