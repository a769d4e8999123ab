/** The hosted back-end service: each of its projects has a host directly under this domain. */
export const PROJECT_DOMAIN = "supabase.co";

/** Its public keys begin so. Any other key has no place in an app. */
export const PUBLISHABLE_KEY_PREFIX = "sb_publishable_";

/** True for the host of a project: one label of lower-case letters and digits under the domain. */
export function isProjectHost(host: string): boolean {
  const [project = "", ...domain] = host.split(".");
  return /^[a-z0-9]+$/.test(project) && domain.join(".") === PROJECT_DOMAIN;
}
