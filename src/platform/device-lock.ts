import { authenticateAsync, getEnrolledLevelAsync, SecurityLevel } from "expo-local-authentication";
import { holdAppState } from "./app-events";
import type { DeviceLock, LockLevel } from "./ports";

const LEVELS: Record<number, LockLevel> = {
  [SecurityLevel.SECRET]: "credential",
  [SecurityLevel.BIOMETRIC_WEAK]: "biometric-weak",
  [SecurityLevel.BIOMETRIC_STRONG]: "biometric-strong",
};

export const deviceLock: DeviceLock = {
  enrolledLevel: async () => LEVELS[await getEnrolledLevelAsync()] ?? "none",
  async prompt({ message, cancel }) {
    const { success } = await holdAppState("foreground", () =>
      authenticateAsync({ promptMessage: message, cancelLabel: cancel, biometricsSecurityLevel: "strong" }),
    );
    return success;
  },
};
