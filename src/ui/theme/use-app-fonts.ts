import MaterialCommunityIcons from "@expo/vector-icons/MaterialCommunityIcons";
import { loadAsync } from "expo-font";
import { useEffect, useState } from "react";
import { Platform } from "react-native";
import { LETTER_FILES } from "./letter-files";

let started: Promise<void> | undefined;

/** Begins to load the letters and icons, once. Whatever went wrong is over when it ends. */
export const loadAppFonts = () =>
  (started ??= loadAsync({ ...LETTER_FILES, ...MaterialCommunityIcons.font }).catch(() => {}));

/** A browser draws text anew when its letters come: the first screen is made meanwhile, out of sight. */
export const redrawsText = Platform.OS === "web";

/**
 * True once the letters and icons can be drawn, or once it is known that they can't be: then the
 * phone's own letters do. Text drawn earlier would keep those for good on a phone, and move in a browser.
 */
export function useAppFonts(): boolean {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => void loadAppFonts().then(() => setIsReady(true)), []);
  return isReady;
}
