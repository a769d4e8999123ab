/*
 * Draws a single screen as the index route, inside the providers for themes and the way back, with
 * the dialog host beside the stack so that dialogs are drawn outside the screen that asks for
 * them.
 */
import { Stack } from "expo-router";
import type { ComponentType } from "react";
import { PaperProvider } from "react-native-paper";
import { DialogHost } from "../../src/platform/dialogs";
import { HomeBackProvider } from "../../src/ui/home-back";
import { renderRoutes } from "./router";

/** Shows one screen of the home, where the router has it. */
export function showInHome(Screen: ComponentType) {
  const Home = () => (
    <HomeBackProvider>
      <Screen />
    </HomeBackProvider>
  );
  const Layout = () => (
    <PaperProvider>
      <Stack />
      <DialogHost />
    </PaperProvider>
  );
  return renderRoutes({ _layout: Layout, index: Home });
}
