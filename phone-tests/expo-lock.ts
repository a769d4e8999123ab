const STRONG_BIOMETRICS = 3;

interface Answer {
  success: boolean;
  error?: string;
}

/** The native side of the phone's lock. The user passes every prompt that is shown. */
export function createExpoLock(appState: () => string) {
  let giveUp: (() => void) | undefined;
  return {
    getEnrolledLevelAsync: async () => STRONG_BIOMETRICS,
    async authenticateAsync(): Promise<Answer> {
      if (giveUp) return { success: false, error: "app_cancel" };
      // The main thread shows the prompt a moment later.
      await new Promise((resolve) => setTimeout(resolve));
      if (appState() === "active") return { success: true };
      // Android shows no prompt while the app is being left, and doesn't tell the app.
      return new Promise((resolve) => {
        giveUp = () => resolve({ success: false, error: "user_cancel" });
      });
    },
    async cancelAuthenticate() {
      giveUp?.();
      giveUp = undefined;
    },
  };
}
