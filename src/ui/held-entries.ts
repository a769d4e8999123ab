import { useCallback, useLayoutEffect, useState } from "react";

/**
 * With this a form tells its screen of its entries: the screen asks one question for all its forms before it is left.
 */
export interface HeldEntries {
  /** Says that leaving would lose something, until the returned function is called. */
  holdEntries(): () => void;
}

/** For a screen whose forms keep their own entries: whether leaving would lose any. */
export function useHeldEntries(): HeldEntries & { isUnsaved: boolean } {
  const [heldParts, setHeldParts] = useState(0);
  const holdEntries = useCallback(() => {
    setHeldParts((parts) => parts + 1);
    return () => setHeldParts((parts) => parts - 1);
  }, []);
  return { isUnsaved: heldParts > 0, holdEntries };
}

/**
 * Says whether leaving would lose what was entered in a form, or in a part of one. What the form itself began
 * with is no entry, nor is what was taken back.
 */
export function useEntered({ holdEntries }: HeldEntries, isEntered: boolean): void {
  // A layout effect: the screen must know before the next press.
  useLayoutEffect(() => (isEntered ? holdEntries() : undefined), [holdEntries, isEntered]);
}
