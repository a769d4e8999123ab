/**
 * All code that a browser fetches after its first screen. It is one file, for what two of them shared would
 * come before that screen.
 */
export { OpenedWorkspace } from "../field/entry/opened-workspace";

export const routeModule = (file: string) =>
  require.context("../../../routes", false, /^\.\/[a-z-]+\.tsx$/)(file);
