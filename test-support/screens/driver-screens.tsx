/*
 * Opens the driver's workspace in the real router, over a preview workspace that has already
 * signed in and downloaded. The data is prepared first, then the routes are drawn and the tour is
 * skipped, so a test starts on a screen that is ready for use.
 */
import { screen } from "@testing-library/react";
import { Stack } from "expo-router";
import type { ContextType } from "react";
import { PaperProvider } from "react-native-paper";
import { systemTimers } from "../../src/basics/expiry-timer";
import { DialogHost } from "../../src/platform/dialogs";
import {
  DriverFieldWorkspace,
  type DriverFieldWorkspaceProps,
} from "../../src/screens/field/driver/driver-field-workspace";
import { PressTimers } from "../../src/ui/frames/held-presses";
import { resetGuide } from "../../src/ui/guide/guide";
import { HomeBackProvider } from "../../src/ui/home-back";
import { createPreviewWorkspace, driver } from "../workspaces/preview-workspace";
import { press, pressOn } from "./hands";
import { renderRoutes } from "./router";

/**
 * Waits for the tab to appear, and then until it is no longer marked as disabled.
 */
export const openTab = async (name: string) => pressOn(await screen.findByRole("tab", { name }));

interface OpeningOptions extends Pick<DriverFieldWorkspaceProps, "history"> {
  /** The timers after which a new step of a form can be pressed. */
  pressTimers?: ContextType<typeof PressTimers>;
}

/**
 * The workspace of the sample driver, who has downloaded the day's trips and seen the tour. `iconsDrawn` tells how
 * many icons have been drawn so far.
 */
export async function openDriverWorkspace({ history, pressTimers = systemTimers }: OpeningOptions = {}) {
  const workspace = await createPreviewWorkspace().open();
  const { runtime } = workspace;
  // Entering comes before the download, which runs for the signed-in driver, and it yields the
  // company id that the guide needs.
  const { companyId } = await workspace.enter(driver);
  await runtime.field.download();
  await workspace.idle();
  resetGuide(driver.id, companyId);

  // Counts calls, not distinct icons: an icon that is drawn again adds one more.
  let iconsDrawn = 0;
  function countIcon() {
    iconsDrawn += 1;
    return null;
  }
  // `history` is left out altogether when the test gives none, instead of being passed as
  // undefined.
  const Home = () => (
    <HomeBackProvider>
      <DriverFieldWorkspace
        runtime={runtime}
        onAccount={() => runtime.field.lock()}
        {...(history && { history })}
      />
    </HomeBackProvider>
  );
  // This inner `PressTimers` overrides the prompt one that `renderRoutes` puts around the router,
  // so by default new buttons here keep the app's real waiting time.
  const Layout = () => (
    <PaperProvider settings={{ icon: countIcon }}>
      <PressTimers value={pressTimers}>
        <Stack />
      </PressTimers>
      <DialogHost />
    </PaperProvider>
  );
  renderRoutes({ _layout: Layout, index: Home });
  await press("Skip");
  // A function, since a plain number would stay at its value from the moment of opening.
  return { ...workspace, iconsDrawn: () => iconsDrawn };
}
