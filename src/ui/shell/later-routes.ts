/**
 * Hands out route modules by file name; the pattern skips _layout and +not-found.
 */
const routes = require.context("../../../routes", false, /^\.\/[a-z-]+\.tsx$/);

export const routeModule = (file: string) => routes(file);
