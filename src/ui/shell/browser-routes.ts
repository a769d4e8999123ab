import { lazy, type ComponentType } from "react";
import { routeNames } from "./route-frames";

interface RouteModule {
  default?: ComponentType;
}

const RETRY_MS = 1000;

const first = require.context("../../../routes", false, /^\.\/(_layout|index|\+not-found)\.tsx$/);
const isFirst = (file: string) => first.keys().includes(file);
const later = routeNames.map((name) => `./${name}.tsx`).filter((file) => !isFirst(file));

/**
 * The routes of the browser build, in place of the router's own list of them. The first screen comes by
 * itself; the code of all others follows in one file, as soon as the browser has nothing else to do.
 */
export const ctx = Object.assign(
  (file: string): RouteModule => {
    if (!isFirst(file)) return { default: lazy(async () => (await laterRoutes()).routeModule(file)) };
    setTimeout(laterRoutes, RETRY_MS);
    return first(file);
  },
  { keys: () => [...first.keys(), ...later], resolve: (file: string) => file, id: "routes" },
);

/** Without signal it waits: a screen that failed to load once would stay broken. */
async function laterRoutes(): Promise<typeof import("./later-routes")> {
  try {
    return await import("./later-routes");
  } catch {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    return laterRoutes();
  }
}
