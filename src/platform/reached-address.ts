import { buildConfiguration } from "./build-configuration";

/**
 * Where a request really goes. In development the session settings may name a backend on this machine,
 * which then answers under the hosted service's names. A release build has no such way.
 */
export function reachedAddress(address: string): string {
  if (__DEV__) {
    const session = buildConfiguration.session as { localBackend?: string } | undefined;
    if (session?.localBackend) return address.replace(/^https:\/\/[^/]+/, session.localBackend);
  }
  return address;
}
