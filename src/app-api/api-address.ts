import { isProjectHost } from "./hosted-service";

/** Where the app API lives on a project of the hosted service; elsewhere it has an origin of its own. */
const HOSTED_PATH = "/functions/v1/api";

/**
 * What the address of every question to the app API begins with, without a "/" at its end. Undefined for an
 * origin that isn't https, or that has more than a host and perhaps a port. With `port` false, a port is
 * refused, too.
 */
export function apiBase(origin: string, { port = true }: { port?: boolean } = {}): string | undefined {
  const address = new URL(origin);
  const isHosted = address.pathname === HOSTED_PATH && isProjectHost(address.hostname) && !address.port;
  const isPlainOrigin =
    address.protocol === "https:" &&
    !address.username &&
    !address.password &&
    !address.search &&
    !address.hash &&
    (port || !address.port) &&
    (isHosted || address.pathname === "/");
  if (!isPlainOrigin) return undefined;
  return isHosted ? address.origin + HOSTED_PATH : address.origin;
}

export function requireApiBase(origin: string): string {
  const base = apiBase(origin);
  if (!base) throw new Error("A secure API origin is required");
  return base;
}

/** The address of a path under the base. A path that climbs out of "/v1/" is refused. */
export function apiUrl(base: string, path: string): URL {
  const address = new URL(base + path);
  if (!path.startsWith("/v1/") || !address.href.startsWith(`${base}/v1/`))
    throw new Error("Invalid API path");
  return address;
}
