import type { DeviceLock } from "./ports";

/** A page can neither see nor ask for the lock of the device it runs on: here there is none. */
export const deviceLock: DeviceLock = {
  enrolledLevel: async () => "none",
  prompt: async () => false,
};
