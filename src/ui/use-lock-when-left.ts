import { useEffect } from "react";
import { appEvents } from "../platform/app-events";
import type { AppEvents } from "../platform/ports";

/** Locks the controller whenever the app is left, so that whoever holds the phone next finds nothing open. */
export function useLockWhenLeft(
  controller: { lock(): void },
  app: Pick<AppEvents, "onStateChange"> = appEvents,
): void {
  useEffect(
    () =>
      app.onStateChange((state) => {
        if (state !== "foreground") controller.lock();
      }),
    [controller, app],
  );
}
