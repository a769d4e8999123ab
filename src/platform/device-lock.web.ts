import { hasBrowserLock } from "./browser-lock";
import { askInDialog } from "./dialogs.web";
import type { DeviceLock } from "./ports";

/** The question is part of the page, and sends the app nowhere: no change of its state is held back. */
export const deviceLock: DeviceLock = {
  enrolledLevel: async () => (hasBrowserLock ? "credential" : "none"),
  prompt: async ({ message, cancel }) =>
    hasBrowserLock &&
    askInDialog(message, "On a phone, your fingerprint or PIN does this.", cancel, "Unlock"),
};
