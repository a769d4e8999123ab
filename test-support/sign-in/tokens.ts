/** The user whom made-up tokens belong to. */
export const USER = "00000000-0000-4000-8000-0000000000aa";

/** An access token with these claims, as the sign-in service would write it; nobody has signed it. */
export function token(claims: Record<string, unknown> = {}): string {
  const payload = { sub: USER, aal: "aal1", exp: 4_000_000_000, ...claims };
  return ["header", Buffer.from(JSON.stringify(payload)).toString("base64url"), "signature"].join(".");
}
