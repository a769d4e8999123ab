import type { UncaughtErrors } from "./ports";

export const uncaughtErrors: UncaughtErrors = {
  wrapHandler(wrap) {
    if (typeof ErrorUtils === "undefined") return false;
    ErrorUtils.setGlobalHandler(wrap(ErrorUtils.getGlobalHandler()));
    return true;
  },
};
