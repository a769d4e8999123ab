import { renewReplacedPage } from "./replaced-page";

const RETRY_MS = 1000;

/** The first screen is shown without its fonts after this time. */
const HEAD_START_MS = 12_000;

/**
 * Loads code that the first screen doesn't need, after that screen's fonts. Without signal it tries again
 * until it succeeds, because a failed part would stay broken. If the host has a newer build by now, the old
 * code is gone and the page is loaded anew. That waits while a form has entries, unless the user is waiting
 * for this very code (`isAwaited`).
 */
export async function loadPatiently<Part>(load: () => Promise<Part>, isAwaited = false): Promise<Part> {
  await Promise.race([document.fonts.ready, pause(HEAD_START_MS)]);
  for (;;) {
    try {
      return await load();
    } catch {
      if (isAwaited || !hasEntries()) await renewReplacedPage();
      await pause(RETRY_MS);
    }
  }
}

const hasEntries = () =>
  Array.from(document.querySelectorAll<HTMLInputElement>("input, textarea")).some(
    (field) => field.value !== "" && field.checkVisibility(),
  );

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
