import { uiManilaToday } from "./kit/work-dates";
import { useSnapshot } from "./use-snapshot";

/** Read whenever the screen is drawn: a phone may lie open at midnight. */
const TODAY = { getSnapshot: () => uiManilaToday(Date.now()), subscribe: () => () => {} };

/** The day in Manila, as "YYYY-MM-DD". */
export const useManilaToday = (): string => useSnapshot(TODAY);
