import { jwtVerify, SignJWT } from "jose";
import { newSecret } from "./secrets";

export type GoogleAccounts = ReturnType<typeof createGoogleAccounts>;

/** Google's part in a sign-in: an id token that names an e-mail address. */
export function createGoogleAccounts(now: () => number) {
  const key = Buffer.from(newSecret(), "hex");
  return {
    idToken: (email: string) =>
      new SignJWT({ email })
        .setProtectedHeader({ alg: "HS256" })
        .setExpirationTime(Math.floor(now() / 1000) + 3600)
        .sign(key),
    async emailOf(idToken: string) {
      try {
        const { payload } = await jwtVerify(idToken, key, { currentDate: new Date(now()) });
        return String(payload["email"]);
      } catch {
        return undefined;
      }
    },
  };
}
