/*
 * Sets up the providers that all screens share, then draws the route stack, or a notice in its
 * place when the address is unsafe. The colour scheme picks the theme, the ground behind the app
 * and the contrasting status bar.
 */
import { useEffect } from "react";
import { StatusBar, StyleSheet, View } from "react-native";
import { PaperProvider } from "react-native-paper";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { DialogHost } from "../../platform/dialogs";
import { ReportsProvider } from "../lab-reports";
import { followMotionWish } from "../less-motion";
import { themes } from "../theme/material-themes";
import { loadSchemePreference, useScheme } from "../theme/scheme";
import { redrawsText, useAppFonts } from "../theme/use-app-fonts";
import { AppStack } from "./app-stack";
import { isAddressUnsafe, UnsafeAddress } from "./unsafe-address";

/** What stands around every screen. */
export function Layout() {
  const scheme = useScheme();
  // Until the fonts are there, the app is mounted but hidden where redrawsText holds, and not
  // mounted at all elsewhere.
  const canDrawText = useAppFonts();

  // React takes what an effect returns as its cleanup, so void drops the result.
  useEffect(() => void loadSchemePreference(), []);
  // Here the returned function is wanted: it ends the subscription on unmount.
  useEffect(followMotionWish, []);

  return (
    <SafeAreaProvider>
      <PaperProvider theme={themes[scheme]}>
        <ReportsProvider>
          <StatusBar barStyle={scheme === "light" ? "dark-content" : "light-content"} />
          <View style={[styles.ground, { backgroundColor: themes[scheme].colors.background }]}>
            {(canDrawText || redrawsText) && (
              <View style={[styles.ground, !canDrawText && styles.unseen]}>
                {isAddressUnsafe ? <UnsafeAddress /> : <AppStack />}
              </View>
            )}
          </View>
          <DialogHost />
        </ReportsProvider>
      </PaperProvider>
    </SafeAreaProvider>
  );
}

const styles = StyleSheet.create({
  ground: { flex: 1 },
  // Texts move when the fonts come, so nothing can be pressed before.
  unseen: { visibility: "hidden" },
});
