const RETRY_MS = 1000;

/** As long as the first screen waits for its letters. */
const HEAD_START_MS = 12_000;

/**
 * Code that a browser fetches after the app's first, and after the letters of the first screen. Without signal
 * it waits: what failed once would stay broken.
 */
export async function loadPatiently<Module>(load: () => Promise<Module>): Promise<Module> {
  await Promise.race([document.fonts.ready, pause(HEAD_START_MS)]);
  for (;;) {
    try {
      return await load();
    } catch {
      await pause(RETRY_MS);
    }
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
