import type { GoogleSignIn } from "./ports";

/** A browser has no accounts of the phone to choose from. */
export const googleSignIn: GoogleSignIn | undefined = undefined;
