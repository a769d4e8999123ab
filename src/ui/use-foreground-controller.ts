import { useEffect, useEffectEvent } from "react";
import { appEvents } from "../platform/app-events";
import type { AppEvents } from "../platform/ports";

export interface SuspendableController {
  resume(): void;
  /** Called when the app or the screen is left. Locks, and drops what nobody should see or send afterwards. */
  suspend(): void;
}

export interface ForegroundUse {
  /** Reads when the screen opens. When the app comes back from the background, the user has to ask for it. */
  read(id?: string): void;
  /** Which record the controller reads. Another id is read at once. */
  id?: string;
  /** Called whenever the app is left or comes back, to close what must not stay open, such as a list of choices. */
  onChange?(): void;
  app?: Pick<AppEvents, "state" | "onStateChange">;
}

/** Keeps a controller at work only while the app is in front of the user, and its screen shown. */
export function useForegroundController(controller: SuspendableController, use: ForegroundUse): void {
  const { id, app = appEvents } = use;
  const read = useEffectEvent(use.read);
  const tellChange = useEffectEvent(() => use.onChange?.());

  useEffect(() => {
    if (app.state() === "foreground") {
      controller.resume();
      read(id);
    } else {
      controller.suspend();
    }
    const stopListening = app.onStateChange((state) => {
      tellChange();
      if (state === "foreground") controller.resume();
      else controller.suspend();
    });
    return () => {
      stopListening();
      controller.suspend();
    };
  }, [controller, id, app]);
}
