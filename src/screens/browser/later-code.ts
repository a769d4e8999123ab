/**
 * All code that a browser fetches after its first screen. It is one file: the bundler would put what two of them share
 * before the first screen.
 */
export { OpenedWorkspace } from "../field/entry/opened-workspace";

export const routeModule = (file: string) =>
  require.context("../../../routes", false, /^\.\/[a-z-]+\.tsx$/)(file);
