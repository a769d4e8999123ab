/** The hosted back-end service: each of its projects has a host directly under this domain. */
const PROJECT_DOMAIN = "supabase.co";

/** The form of its public keys. Any other key has no place in an app. */
const PUBLISHABLE_KEY = /^sb_publishable_[\w-]+$/;

/** True for the host of a project: one label of lower-case letters and digits under the domain. */
export function isProjectHost(host: string): boolean {
  const [project = "", ...domain] = host.split(".");
  return /^[a-z0-9]+$/.test(project) && domain.join(".") === PROJECT_DOMAIN;
}

/** True for exactly this path on a project of the service, over a secure connection. */
export function isProjectAddress({ href, hostname }: Pick<URL, "href" | "hostname">, path: string): boolean {
  return isProjectHost(hostname) && href === `https://${hostname}${path}`;
}

export function isPublishableKey(key: string): boolean {
  return PUBLISHABLE_KEY.test(key);
}
