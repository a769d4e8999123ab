import { fetch as expoFetch } from "expo/fetch";
import { reachedAddress } from "./reached-address";

/**
 * Expo's own client. It leaves `cache` unread, while Android keeps replies in a cache of its own, so
 * the wish to keep nothing goes into the headers. A body whose request was aborted is never read to
 * its end: whoever sets a time-out must not wait for it.
 */
export const fetcher = ((address: string | URL, init?: RequestInit) => {
  const headers = new Headers(init?.headers);
  if (init?.cache === "no-store") headers.set("Cache-Control", "no-store");
  return expoFetch(reachedAddress(String(address)), { ...init, headers });
}) as typeof fetch;
