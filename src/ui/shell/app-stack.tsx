import {
  DefaultTheme,
  Stack,
  ThemeProvider,
  usePathname,
  type NativeStackNavigationOptions,
} from "expo-router";
import { useEffect, type ReactNode } from "react";
import { StyleSheet, useWindowDimensions } from "react-native";
import { SafeAreaView } from "react-native-safe-area-context";
import { setErrorScreen } from "../../error-reporting/error-reporting";
import { setPageTitle } from "../../platform/page-title";
import { isSessionPreview } from "../../session/settings";
import { useKeyboardHeight } from "../frames/use-keyboard-height";
import { useLessMotion } from "../less-motion";
import { themes } from "../theme/material-themes";
import { useScheme } from "../theme/scheme";
import { type } from "../theme/tokens";
import { backArrow } from "./back-arrow";
import { LabBanner } from "./lab-banner";
import { frameOfPath, frameOfRoute, pageTitleOf } from "./route-frames";

/** The route stack, below the line that preview builds show. */
export function AppStack() {
  const path = usePathname();
  const { colors, dark } = themes[useScheme()];
  const animation = useLessMotion() ? "none" : "default";
  const headerTitleStyle = titleStyleIn(useWindowDimensions().width);

  // An error report names the screen on which it happened.
  useEffect(() => setErrorScreen(path), [path]);
  useEffect(() => setPageTitle(pageTitleOf(path)), [path]);

  const { background, onSurface, outlineVariant, primary, error } = colors;
  const routerColors = {
    background,
    card: background,
    text: onSurface,
    border: outlineVariant,
    primary,
    notification: error,
  };
  return (
    <FreeArea background={background}>
      {isSessionPreview && frameOfPath(path).labBanner && <LabBanner />}
      <ThemeProvider value={{ ...DefaultTheme, dark, colors: routerColors }}>
        {/* Titles by route name, not one Stack.Screen each: a route gets its title as soon as its file is there. */}
        <Stack
          screenOptions={({ route }) => ({ ...HEADER, ...headerOf(route.name), animation, headerTitleStyle })}
        />
      </ThemeProvider>
    </FreeArea>
  );
}

/** The part of the screen that neither the system's bars nor the keyboard cover. */
function FreeArea({ background, children }: { background: string; children: ReactNode }) {
  const paddingBottom = useKeyboardHeight();
  return (
    <SafeAreaView
      edges={["top", "bottom"]}
      style={[styles.frame, { backgroundColor: background, paddingBottom }]}
    >
      {children}
    </SafeAreaView>
  );
}

const HEADER: NativeStackNavigationOptions = {
  ...backArrow,
  headerShadowVisible: false,
  // The frame around the stack keeps clear of the status bar already: the phone's header would leave that room again.
  unstable_nativeProps: { headerConfig: { disableTopInsetApplication: true } },
};

const titleStyleIn = (width: number) =>
  ({
    fontFamily: type.heading.fontFamily,
    // The header has one line: on the narrowest phones the longest title needs smaller letters. The
    // phone's header takes whole numbers alone.
    fontSize: Math.min(type.heading.fontSize, Math.trunc(width / 17)),
    // The font family has the heading's weight itself.
    fontWeight: "400",
  }) as const;

function headerOf(routeName: string): NativeStackNavigationOptions {
  const { title } = frameOfRoute(routeName);
  // A header's Back tells screen readers where it leads: by this title, or else by the name of the route.
  return title === null ? { headerShown: false, title: "Pantrova" } : { title };
}

const styles = StyleSheet.create({ frame: { flex: 1 } });
