/*
 * Draws the icon, the app's name and a line about it. The name is the page's title where
 * `IsFrontPage` is provided as true, and an ordinary heading elsewhere.
 */
import { createContext, use } from "react";
import { Image, StyleSheet, View } from "react-native";
import icon from "../../../assets/brand/icon.png";
import { officeColors } from "../frames/office-styles";
import { ScreenTitle } from "../frames/screen-title";
import { Heading, Words } from "../frames/words";
import { useScheme } from "../theme/scheme";
import { space, type } from "../theme/tokens";

/** Whether the page has no other title than the app's name. */
export const IsFrontPage = createContext(false);

/** Whose app this is, above the ways to sign in. */
export function BrandHeader() {
  useScheme();
  // Without a provider the context gives false, so the name is a `Heading` and does not compete
  // with the title of the page.
  const Name = use(IsFrontPage) ? ScreenTitle : Heading;
  return (
    <View style={styles.header}>
      <Image source={icon} aria-hidden style={styles.icon} />
      <Name style={[type.display, { color: officeColors.ink }]}>Pantrova</Name>
      <Words style={styles.tagline}>Trips, deliveries and money for your hauling company.</Words>
    </View>
  );
}

const styles = StyleSheet.create({
  header: { alignItems: "center", gap: space.md, paddingVertical: space.lg },
  icon: { width: 88, height: 88, borderRadius: 22 },
  tagline: { maxWidth: 280, textAlign: "center" },
});
