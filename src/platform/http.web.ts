import { reachedAddress } from "./reached-address";

export const fetcher = ((address: string | URL, init?: RequestInit) =>
  fetch(reachedAddress(String(address)), init)) as typeof fetch;
