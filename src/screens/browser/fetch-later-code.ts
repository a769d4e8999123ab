import { loadPatiently } from "../../platform/load-patiently";

type LaterCode = typeof import("./later-code");

let fetched: LaterCode | null = null;

/** The code that comes after the first screen; null until it is there. */
export const laterCode = () => fetched;

/** `isAwaited` is false while nobody waits for the code, and it is only fetched ahead. */
export const fetchLaterCode = async (isAwaited = true) =>
  (fetched ??= await loadPatiently(() => import("./later-code"), isAwaited));
