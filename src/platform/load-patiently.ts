const RETRY_MS = 1000;

/**
 * Code that a browser fetches after the app's first, and after the letters that the first screen waits for.
 * Without signal it waits: what failed once would stay broken.
 */
export async function loadPatiently<Module>(load: () => Promise<Module>): Promise<Module> {
  await document.fonts.ready;
  try {
    return await load();
  } catch {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    return loadPatiently(load);
  }
}
