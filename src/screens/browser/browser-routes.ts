import { lazy, type ComponentType } from "react";
import { routeNames } from "../../ui/shell/route-frames";
import { LETTER_FILES } from "../../ui/theme/letter-files";
import { fetchLaterCode } from "./fetch-later-code";

interface RouteModule {
  default?: ComponentType;
}

// The first screen is shown only when its fonts are there, so the browser fetches them before that screen's code runs.
for (const href of Object.values(LETTER_FILES)) {
  if (typeof href !== "string") continue;
  const preload = { rel: "preload", as: "font", crossOrigin: "anonymous", href };
  document.head.append(Object.assign(document.createElement("link"), preload));
}

/** The first screen has the line for itself for so long. */
const HEAD_START_MS = 1000;

const first = require.context("../../../routes", false, /^\.\/(_layout|index|\+not-found)\.tsx$/);
const isFirst = (file: string) => first.keys().includes(file);
const later = routeNames.map((name) => `./${name}.tsx`).filter((file) => !isFirst(file));

/**
 * The routes of the browser build, in place of the router's own list of them. The first screen comes by
 * itself; the code of all others follows in one file, a moment later or when one of them is opened.
 */
export const ctx = Object.assign(
  (file: string): RouteModule => {
    if (!isFirst(file)) return { default: lazy(async () => (await fetchLaterCode()).routeModule(file)) };
    setTimeout(() => fetchLaterCode(false), HEAD_START_MS);
    return first(file);
  },
  { keys: () => [...first.keys(), ...later], resolve: (file: string) => file, id: "routes" },
);
