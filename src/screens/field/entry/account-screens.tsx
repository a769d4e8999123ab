import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { IsFrontPage } from "../../../ui/account/brand-header";
import { HelpPanel } from "../../../ui/account/help-panel";
import { SchemeChoice } from "../../../ui/account/scheme-choice";
import { SessionContent, type SessionContentProps } from "../../../ui/account/session-content";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { ScrollingPage, useScrollToTop } from "../../../ui/frames/scrolling-page";
import { space } from "../../../ui/theme/tokens";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import type { FieldEntry } from "./field-entry";
import { WaitingReports } from "./waiting-reports";

export interface AccountScreenProps {
  runtime: FieldRuntime;
  entry: FieldEntry;
}

const OPEN_FIELD_WORK = "Open field work";

/**
 * The account panel that all screens here share, below the messages of the driver's closed work. It is about a
 * real account unless `preview` is set.
 */
export function FieldAccountPanel({
  runtime,
  entry,
  preview = false,
  ...props
}: AccountScreenProps & Pick<SessionContentProps, "preview" | "sampleCode" | "signIn" | "needsNoCheck">) {
  return (
    <>
      <FieldMessage runtime={runtime} />
      <SessionContent
        {...props}
        preview={preview}
        controller={runtime.account}
        workspaceRoles={["owner", "office", "driver"]}
        workspaceLabel={OPEN_FIELD_WORK}
        openWorkspace={() => void entry.open()}
        beforeSignOut={<WaitingReports runtime={runtime} />}
      />
    </>
  );
}

function FieldMessage({ runtime }: Pick<AccountScreenProps, "runtime">) {
  const message = useSnapshotPart(runtime.field, (snapshot) => snapshot.message);
  const scrollToTop = useScrollToTop();
  useEffect(() => {
    // The button that led to this message may stand a screen below it.
    if (message !== "") scrollToTop();
  }, [message, scrollToTop]);
  return <LiveText>{message}</LiveText>;
}

/** The first thing that a new user sees. */
export function SignIn({ runtime, entry }: AccountScreenProps) {
  return (
    <ScrollingPage padding={styles.page}>
      <View style={styles.column}>
        <IsFrontPage value>
          <FieldAccountPanel runtime={runtime} entry={entry} />
        </IsFrontPage>
        <HelpPanel />
      </View>
    </ScrollingPage>
  );
}

export function YourAccount({ runtime, entry }: AccountScreenProps) {
  const { hasChoice, hasSavedWork, needsSignal } = useSnapshot(entry);
  const lease = useSnapshot(runtime.session);
  return (
    <DetailScreen title="Your account" subtitle={hasChoice ? "Choose a company" : "Pantrova"}>
      {needsSignal && (
        <LocalNotice title="Your trips need signal once">
          They open by themselves as soon as there is signal. Saved reports stay on this phone.
        </LocalNotice>
      )}
      {hasSavedWork && (
        <ReceiptAction primary onPress={() => void entry.open()}>
          {OPEN_FIELD_WORK}
        </ReceiptAction>
      )}
      <FieldAccountPanel runtime={runtime} entry={entry} needsNoCheck={hasSavedWork || needsSignal} />
      <HelpPanel lease={lease} company={lease ? companyLabel(runtime, lease.companyId) : undefined} />
      <SchemeChoice />
    </DetailScreen>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, padding: space.lg, paddingBottom: 40 },
  column: { width: "100%", maxWidth: 440, alignSelf: "center", gap: space.lg },
});
