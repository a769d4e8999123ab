import { useEffect } from "react";
import type { AppEvents } from "../../platform/ports";
import { useLockWhenLeft } from "../../ui/use-lock-when-left";

/** A kind of records, with the save whose outcome is unknown. */
export interface KeptSaves {
  restore(): Promise<unknown>;
  lock(): void;
}

/** Finds the save that was left open on the last visit, and hides everything when the screen or the app is left. */
export function useSavesWhileShown(saves: KeptSaves, app: Pick<AppEvents, "onStateChange">): void {
  useLockWhenLeft(saves, app);
  useEffect(() => {
    void saves.restore();
    return () => saves.lock();
  }, [saves]);
}
