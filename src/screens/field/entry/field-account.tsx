import { useFocusEffect } from "expo-router";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isSessionPreview } from "../../../session/settings";
import { useHomeBack } from "../../../ui/home-back";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { SignIn, YourAccount } from "./account-screens";
import { createFieldEntry } from "./field-entry";
import { SampleAccount } from "./sample-account";
import { Workspace } from "./workspace";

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
    case "office":
      return <Workspace of={screen} runtime={runtime} entry={entry} />;
    case "sample_account":
      return <SampleAccount runtime={runtime} entry={entry} />;
    case "sign_in":
      return <SignIn runtime={runtime} entry={entry} />;
    case "account":
      return <YourAccount runtime={runtime} entry={entry} />;
  }
}
