import { loadPatiently } from "../../platform/load-patiently";

type LaterCode = typeof import("./later-code");

let fetched: LaterCode | null = null;

/** The code that comes after the first screen; null until it is there. */
export const laterCode = () => fetched;

/** For a screen that is opened, unless it is fetched ahead. */
export const fetchLaterCode = async (isAwaited = true) =>
  (fetched ??= await loadPatiently(() => import("./later-code"), isAwaited));
