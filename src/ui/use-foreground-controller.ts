import { useEffect, useEffectEvent } from "react";
import { appEvents } from "../platform/app-events";
import type { AppEvents } from "../platform/ports";

export interface SuspendableController {
  resume(): void;
  /** Locks, and drops what nobody should see or send once the app was left. */
  suspend(): void;
}

export interface ForegroundUse {
  /** The first reading, once the controller was resumed. Back from the background the user asks for it. */
  read(id?: string): void;
  /** Tells apart the records that one controller reads: another one is read at once. */
  id?: string;
  /** Closes what must not outlast a change, such as a list of choices. */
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
