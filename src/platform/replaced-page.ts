/** Names the build that this window has left for a newer one. */
const LEFT_ITEM = "pantrova.left-build";
const TIMEOUT_MS = 10_000;

/**
 * Loads the page anew when the host has a newer build, which takes this one's later code away. It does so
 * once for each build, because a host may go on sending the old page.
 */
export async function renewReplacedPage(): Promise<void> {
  const build = buildOf(document);
  if (!build || sessionStorage.getItem(LEFT_ITEM) === build) return;
  const newest = await newestBuild().catch(() => undefined);
  if (!newest || newest === build) return;
  sessionStorage.setItem(LEFT_ITEM, build);
  location.reload();
}

/** The address of the page's first script, which is a new one in each build. */
const buildOf = (page: Document) => page.querySelector("body script[src]")?.getAttribute("src");

async function newestBuild() {
  const request = { cache: "no-store", signal: AbortSignal.timeout(TIMEOUT_MS) } as const;
  const reply = await fetch(location.href, request);
  return reply.ok ? buildOf(new DOMParser().parseFromString(await reply.text(), "text/html")) : undefined;
}
