import { useCallback, useLayoutEffect, useState } from "react";

/** What a form gets from its screen, whose question before it is left is one for all its forms. */
export interface HeldEntries {
  /** Leaving would lose something, until the returned function is called. */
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
  // In layout: it is known before the next press can come.
  useLayoutEffect(() => (isEntered ? holdEntries() : undefined), [holdEntries, isEntered]);
}
