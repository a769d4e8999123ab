import type { UncaughtErrors } from "./ports";

export const uncaughtErrors: UncaughtErrors = {
  wrapHandler(wrap) {
    // The handler that was there is the browser's own, which writes to the console after every listener.
    const handler = wrap(() => {});
    window.addEventListener("error", ({ error, message }) => handler(error ?? message, false));
    return true;
  },
};
