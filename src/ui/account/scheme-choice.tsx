/*
 * Offers the three looks as one segmented choice, shows the preference now in force and hands a
 * new one straight to the theme's store, whose subscription brings it back to the screen.
 */
import { StyleSheet, Text, View } from "react-native";
import { officeColors } from "../frames/office-styles";
import { SegmentedChoice } from "../frames/segmented-choice";
import { Note } from "../frames/words";
import type { SchemePreference } from "../theme/colour-scheme";
import { schemePreference, setSchemePreference, subscribeScheme, useScheme } from "../theme/scheme";
import { space, type } from "../theme/tokens";
import { useSnapshot } from "../use-snapshot";

const LOOKS: readonly { value: SchemePreference; label: string; icon: string }[] = [
  { value: "auto", label: "Auto", icon: "theme-light-dark" },
  { value: "dark", label: "Dark", icon: "weather-night" },
  { value: "light", label: "Light", icon: "white-balance-sunny" },
];

/**
 * Gives the store the shape that useSnapshot takes. It is built once, so each render passes the
 * same object.
 */
const preference = { getSnapshot: schemePreference, subscribe: subscribeScheme };

/** How the app looks. A choice is applied and kept at once. */
export function SchemeChoice() {
  useScheme();
  // This is the preference, which may be "auto", and not the dark or light look that follows from
  // it.
  const chosen = useSnapshot(preference);
  return (
    <View style={styles.choice}>
      <Text style={[type.label, { color: officeColors.muted }]}>Look</Text>
      <SegmentedChoice label="Look" options={LOOKS} value={chosen} onChange={setSchemePreference} />
      <Note>Auto is dark for Owner and Office, light for Drivers outdoors.</Note>
    </View>
  );
}

const styles = StyleSheet.create({ choice: { gap: space.sm } });
