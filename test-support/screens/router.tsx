import { render } from "@testing-library/react";
import { ExpoRoot } from "expo-router";
import type { ComponentType } from "react";
import { systemTimers } from "../../src/basics/expiry-timer";
import { PressTimers } from "../../src/ui/frames/held-presses";

/**
 * Lets new buttons be pressed as soon as they are drawn. The app itself waits, so that a second press by mistake
 * doesn't hit them.
 */
const promptTimers = { ...systemTimers, setTimer: (callback: () => void) => setTimeout(callback) };

/** Opens a path in the real router, over routes that a test makes up: `{ _layout: AppStack, index: Home }`. */
export function renderRoutes(routes: Record<string, ComponentType>, path = "/") {
  const files = Object.keys(routes).map((name) => `./${name}.tsx`);
  const load = (file: string) => ({ default: routes[file.slice(2, -4)] });
  const context = Object.assign(load, { keys: () => files, resolve: (file: string) => file, id: "routes" });
  return render(
    <PressTimers value={promptTimers}>
      <ExpoRoot context={context} location={new URL(path, "http://localhost")} />
    </PressTimers>,
  );
}
