import type { UncaughtErrors } from "./ports";

export const uncaughtErrors: UncaughtErrors = {
  wrapHandler(wrap) {
    // The browser's own handler needs no call: it writes to the console after every listener anyway.
    const handler = wrap(() => {});
    window.addEventListener("error", ({ error, message }) => handler(error ?? message, false));
    return true;
  },
};
