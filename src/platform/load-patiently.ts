import { renewReplacedPage } from "./replaced-page";

const RETRY_MS = 1000;

/** As long as the first screen waits for its letters. */
const HEAD_START_MS = 12_000;

/**
 * What a browser fetches after the app's first code, and after the letters of the first screen. Without signal
 * it waits: what failed once would stay broken. What the host has replaced meanwhile comes with a new page, which
 * takes nobody's half-filled form away unless they have gone on from it and wait.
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
