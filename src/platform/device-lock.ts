import {
  authenticateAsync,
  cancelAuthenticate,
  getEnrolledLevelAsync,
  SecurityLevel,
} from "expo-local-authentication";
import { Platform } from "react-native";
import { holdAppState, isAnswered } from "./app-events";
import type { DeviceLock, LockLevel } from "./ports";

const LEVELS: Record<number, LockLevel> = {
  [SecurityLevel.SECRET]: "credential",
  [SecurityLevel.BIOMETRIC_WEAK]: "biometric-weak",
  [SecurityLevel.BIOMETRIC_STRONG]: "biometric-strong",
};

/**
 * Android 9 and 10 can't offer the device credential beside strong biometrics alone: asked for that,
 * they end the app. There every biometric that opens the phone opens this too.
 */
const biometricsSecurityLevel = [28, 29].includes(Number(Platform.Version)) ? "weak" : "strong";

export const deviceLock: DeviceLock = {
  enrolledLevel: async () => LEVELS[await getEnrolledLevelAsync()] ?? "none",
  async prompt({ message, cancel }) {
    const prompt = authenticateAsync({
      promptMessage: message,
      cancelLabel: cancel,
      biometricsSecurityLevel,
    });
    // Android shows no prompt over an app that is being left, and never says so. The package would wait for its
    // answer all the same, and refuse every later prompt.
    if (!(await holdAppState("foreground", () => isAnswered(prompt)))) await cancelAuthenticate();
    return (await prompt).success;
  },
};
