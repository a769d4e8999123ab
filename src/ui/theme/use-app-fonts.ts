import { ArchivoNarrow_600SemiBold } from "@expo-google-fonts/archivo-narrow/600SemiBold";
import { ArchivoNarrow_700Bold } from "@expo-google-fonts/archivo-narrow/700Bold";
import { IBMPlexMono_500Medium } from "@expo-google-fonts/ibm-plex-mono/500Medium";
import { IBMPlexMono_600SemiBold } from "@expo-google-fonts/ibm-plex-mono/600SemiBold";
import { Inter_400Regular } from "@expo-google-fonts/inter/400Regular";
import { Inter_500Medium } from "@expo-google-fonts/inter/500Medium";
import { Inter_600SemiBold } from "@expo-google-fonts/inter/600SemiBold";
import MaterialCommunityIcons from "@expo/vector-icons/MaterialCommunityIcons";
import { loadAsync, type FontSource } from "expo-font";
import { useEffect, useState } from "react";
import { Platform } from "react-native";
import { fonts } from "./tokens";

/** Every family that the tokens name, from files within the app. */
const FILES: Record<(typeof fonts)[keyof typeof fonts], FontSource> = {
  ArchivoNarrow_600SemiBold,
  ArchivoNarrow_700Bold,
  IBMPlexMono_500Medium,
  IBMPlexMono_600SemiBold,
  Inter_400Regular,
  Inter_500Medium,
  Inter_600SemiBold,
};

let started: Promise<void> | undefined;

/** Begins to load the letters and icons, once. Whatever went wrong is over when it ends. */
export const loadAppFonts = () =>
  (started ??= loadAsync({ ...FILES, ...MaterialCommunityIcons.font }).catch(() => {}));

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
