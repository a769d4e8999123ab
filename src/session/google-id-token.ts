import type { GoogleSignIn } from "../platform/ports";

/** Asks the user for a Google account, and yields its id token; null when the user chose none. */
export type GoogleIdToken = () => Promise<string | null>;

/** The app keeps no Google session, so that the accounts are offered at every sign-in. */
export function createGoogleIdToken(webClientId: string, google: GoogleSignIn): GoogleIdToken {
  let isConfigured = false;
  return async () => {
    try {
      if (!isConfigured) google.configure(webClientId);
      isConfigured = true;
      await google.requireServices();
      return await google.signIn();
    } catch {
      throw new Error("Google sign-in unavailable");
    } finally {
      await google.signOut().catch(() => {});
    }
  };
}
