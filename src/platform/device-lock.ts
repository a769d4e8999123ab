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
 * On Android 9 and 10 the app ends if it asks for a strong biometric or the device credential. So there any
 * biometric that opens the phone is accepted.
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
