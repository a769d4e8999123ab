import { screen } from "@testing-library/react";
import { Stack } from "expo-router";
import { PaperProvider } from "react-native-paper";
import { DialogHost } from "../../src/platform/dialogs";
import {
  DriverFieldWorkspace,
  type DriverFieldWorkspaceProps,
} from "../../src/screens/field/driver/driver-field-workspace";
import { resetGuide } from "../../src/ui/guide/guide";
import { HomeBackProvider } from "../../src/ui/home-back";
import { createPreviewWorkspace, driver } from "../workspaces/preview-workspace";
import { press, pressOn } from "./hands";
import { renderRoutes } from "./router";

export const openTab = async (name: string) => pressOn(await screen.findByRole("tab", { name }));

/**
 * The workspace of the sample driver, who has just downloaded the day's trips and seen the tour.
 * `iconsDrawn` counts on with every icon that is drawn anew.
 */
export async function openDriverWorkspace({ history }: Pick<DriverFieldWorkspaceProps, "history"> = {}) {
  const workspace = await createPreviewWorkspace().open();
  const { runtime } = workspace;
  const { companyId } = await workspace.enter(driver);
  await runtime.field.download();
  await workspace.idle();
  resetGuide(driver.id, companyId);

  let iconsDrawn = 0;
  function countIcon() {
    iconsDrawn += 1;
    return null;
  }
  const Home = () => (
    <HomeBackProvider>
      <DriverFieldWorkspace
        runtime={runtime}
        onAccount={() => runtime.field.lock()}
        {...(history && { history })}
      />
    </HomeBackProvider>
  );
  const Layout = () => (
    <PaperProvider settings={{ icon: countIcon }}>
      <Stack />
      <DialogHost />
    </PaperProvider>
  );
  renderRoutes({ _layout: Layout, index: Home });
  await press("Skip");
  return { ...workspace, iconsDrawn: () => iconsDrawn };
}
