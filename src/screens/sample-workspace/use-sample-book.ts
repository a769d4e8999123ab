import { createContext, use, useEffect, useState } from "react";
import { useSnapshot } from "../../ui/use-snapshot";
import { openExpenseController } from "../../workspaces/sample-money/open-expense-controller";

/** Opens the sample company's book for one screen. Tests give a controller over a store of their own. */
export const OpenSampleBook = createContext(openExpenseController);

/** The sample company's book as one screen sees it: read once when the screen opens, and whenever it asks. */
export function useSampleBook() {
  const open = use(OpenSampleBook);
  const [controller] = useState(open);
  const { phase, data, message, confirmed } = useSnapshot(controller);
  useEffect(() => void controller.read(), [controller]);

  const book = phase === "ready" && data ? data.book : null;
  const retained = data?.pending ?? null;
  return {
    controller,
    phase,
    message,
    /** The message tells of a save that is known to have gone through. */
    isSaved: phase === "ready" && confirmed !== null,
    /** Null while the book is being read or saved: nothing that may have changed is shown. */
    book,
    /** The request whose outcome is open, on this or another screen. */
    retained,
    /** The book, unless a request is retained: its balances may be about to change. */
    freeBook: retained ? null : book,
  };
}

/**
 * Works out what a screen shows of the book. The book refuses what it can't vouch for, such as a total beyond its
 * range: then `failed` is true, and the screen says so.
 */
export function workedOut<Figures>(workOut: () => Figures): { figures: Figures | null; failed: boolean } {
  try {
    return { figures: workOut(), failed: false };
  } catch {
    return { figures: null, failed: true };
  }
}
