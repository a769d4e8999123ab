import { hasBrowserLock } from "./browser-lock";
import { askInDialog } from "./dialogs.web";
import type { DeviceLock } from "./ports";

/** This question is a part of the page, so the app stays in front and needs no `holdAppState`. */
export const deviceLock: DeviceLock = {
  enrolledLevel: async () => (hasBrowserLock ? "credential" : "none"),
  prompt: async ({ message, cancel }) =>
    hasBrowserLock &&
    askInDialog(message, "On a phone, your fingerprint or PIN does this.", cancel, "Unlock"),
};
