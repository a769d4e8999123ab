import { render } from "@testing-library/react";
import { ExpoRoot } from "expo-router";
import type { ComponentType } from "react";

/** Opens a path in the real router, over routes that a test makes up: `{ _layout: AppStack, index: Home }`. */
export function renderRoutes(routes: Record<string, ComponentType>, path = "/") {
  const files = Object.keys(routes).map((name) => `./${name}.tsx`);
  const load = (file: string) => ({ default: routes[file.slice(2, -4)] });
  const context = Object.assign(load, { keys: () => files, resolve: (file: string) => file, id: "routes" });
  return render(<ExpoRoot context={context} location={new URL(path, "http://localhost")} />);
}
