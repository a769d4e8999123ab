import { useFocusEffect } from "expo-router";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isSessionPreview } from "../../../session/settings";
import { useHomeBack } from "../../../ui/home-back";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { DriverFieldWorkspace } from "../driver/driver-field-workspace";
import { FieldFinancialRecords } from "../money/field-financial-records";
import { OfficeFieldWorkspace } from "../office/office-field-workspace";
import { SignIn, YourAccount, type AccountScreenProps } from "./account-screens";
import { createFieldEntry } from "./field-entry";
import { SampleAccount } from "./sample-account";

export interface FieldAccountProps {
  runtime: FieldRuntime;
  home?: boolean;
  isPreview?: boolean;
}

/** Whoever works in the field or at the office finds their workspace here, and everybody else their account. */
export function FieldAccount({ runtime, home = false, isPreview = isSessionPreview }: FieldAccountProps) {
  const entry = useOwned(() => createFieldEntry(runtime, { home, isPreview }), runtime);
  const screen = useSnapshotPart(entry, (snapshot) => snapshot.screen);
  useHomeBack(0, entry.back);
  useFocusEffect(entry.comeBack);

  switch (screen) {
    case "driver":
      return (
        <DriverFieldWorkspace runtime={runtime} onAccount={entry.leave} history={FieldFinancialRecords} />
      );
    case "office":
      return <OpenedOffice runtime={runtime} entry={entry} />;
    case "sample_account":
      return <SampleAccount runtime={runtime} entry={entry} />;
    case "sign_in":
      return <SignIn runtime={runtime} entry={entry} />;
    case "account":
      return <YourAccount runtime={runtime} entry={entry} />;
  }
}

function OpenedOffice({ runtime, entry }: AccountScreenProps) {
  const lease = useSnapshot(runtime.session);
  const { target } = useSnapshot(entry);
  return (
    <OfficeFieldWorkspace
      key={lease?.leaseId}
      runtime={runtime}
      initial={target}
      onStepUp={entry.stepUp}
      onAccount={entry.leave}
    />
  );
}
