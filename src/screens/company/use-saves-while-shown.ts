import { useEffect } from "react";
import type { AppEvents } from "../../platform/ports";
import { useLockWhenLeft } from "../../ui/use-lock-when-left";

/** What keeps a kind of records and their unconfirmed save. */
export interface KeptSaves {
  restore(): Promise<unknown>;
  lock(): void;
}

/** Finds the save that the last visit left open, and hides all once the screen or the app is left. */
export function useSavesWhileShown(saves: KeptSaves, app: Pick<AppEvents, "onStateChange">): void {
  useLockWhenLeft(saves, app);
  useEffect(() => {
    void saves.restore();
    return () => saves.lock();
  }, [saves]);
}
