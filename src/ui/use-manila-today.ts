import { knownTime, type FieldDownload } from "../field-protocol/download";
import { uiManilaToday } from "./kit/work-dates";
import { useSnapshot } from "./use-snapshot";

const never = () => () => {};

/**
 * The day in Manila, as "YYYY-MM-DD", read whenever the screen is drawn: a phone may lie open at midnight. If the
 * phone's clock is behind, its downloaded trips tell the day.
 */
export const useManilaToday = (downloads: readonly FieldDownload[] = []): string =>
  useSnapshot({ getSnapshot: () => uiManilaToday(knownTime(downloads, Date.now())), subscribe: never });
