const STRONG_BIOMETRICS = 3;

interface Answer {
  success: boolean;
  error?: string;
}

/** The native side of the phone's lock. Its user's finger fits, where there is a prompt to put it to. */
export function createExpoLock(appState: () => string) {
  let giveUp: (() => void) | undefined;
  return {
    getEnrolledLevelAsync: async () => STRONG_BIOMETRICS,
    async authenticateAsync(): Promise<Answer> {
      if (giveUp) return { success: false, error: "app_cancel" };
      // The prompt is the main thread's work.
      await new Promise((resolve) => setTimeout(resolve));
      if (appState() === "active") return { success: true };
      // Android shows no prompt over an app that is being left, and says nothing to it.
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
