import { useFocusEffect, useRouter } from "expo-router";
import { useCallback } from "react";
import { FieldWorkspace } from "../src/screens/field/entry/field-workspace";
import { isSessionPreview } from "../src/session/settings";

export default function Home() {
  return isSessionPreview ? <PreviewHome /> : <FieldWorkspace home />;
}

/** Stands in for the home screen of preview builds. The one that replaces it becomes the `anchor` in _layout.tsx. */
function PreviewHome() {
  const router = useRouter();
  useFocusEffect(useCallback(() => router.dismissTo("/access"), [router]));
  return null;
}
