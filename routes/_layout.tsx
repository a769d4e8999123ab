import { installErrorReporting } from "../src/error-reporting/error-reporting";
import { installAnimationDriver } from "../src/ui/shell/animation-driver";
import { loadAppFonts } from "../src/ui/theme/use-app-fonts";

export { Layout as default } from "../src/ui/shell/layout";

/** A screen that was opened by a link has this one below it, so that Back leads into the app. */
export const unstable_settings = { anchor: "index" };

// Before anything is drawn: the first screen may fail, may move, and waits for its letters.
installErrorReporting();
installAnimationDriver();
void loadAppFonts();
