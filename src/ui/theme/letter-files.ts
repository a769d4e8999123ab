import { ArchivoNarrow_600SemiBold } from "@expo-google-fonts/archivo-narrow/600SemiBold";
import { ArchivoNarrow_700Bold } from "@expo-google-fonts/archivo-narrow/700Bold";
import { IBMPlexMono_500Medium } from "@expo-google-fonts/ibm-plex-mono/500Medium";
import { IBMPlexMono_600SemiBold } from "@expo-google-fonts/ibm-plex-mono/600SemiBold";
import { Inter_400Regular } from "@expo-google-fonts/inter/400Regular";
import { Inter_500Medium } from "@expo-google-fonts/inter/500Medium";
import { Inter_600SemiBold } from "@expo-google-fonts/inter/600SemiBold";
import type { FontSource } from "expo-font";
import type { fonts } from "./tokens";

/** Every family that the tokens name, from files within the app. */
export const LETTER_FILES: Record<(typeof fonts)[keyof typeof fonts], FontSource> = {
  ArchivoNarrow_600SemiBold,
  ArchivoNarrow_700Bold,
  IBMPlexMono_500Medium,
  IBMPlexMono_600SemiBold,
  Inter_400Regular,
  Inter_500Medium,
  Inter_600SemiBold,
};
