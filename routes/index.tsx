import { useFocusEffect, useRouter } from "expo-router";
import { useCallback } from "react";

/** Stands in for the home screen. The screen that replaces it becomes the `anchor` in _layout.tsx. */
export default function Home() {
  const router = useRouter();
  useFocusEffect(useCallback(() => router.dismissTo("/access"), [router]));
  return null;
}
