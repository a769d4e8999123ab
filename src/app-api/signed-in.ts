import { AccessError } from "./access-error";

/** Where the token of a signed-in user comes from. */
export interface TokenSource {
  /** When this fails with an `AccessError`, the caller gets that same error. */
  getToken(): Promise<string | null | undefined>;
  /** Called with a token that the server refuses as ended. True when `getToken` can give another. */
  distrust?: ((token: string) => boolean) | undefined;
}

/**
 * Asks with the user's token. On a device whose clock is behind, a token that has ended still looks live. The
 * server refuses it before it does anything, so the same is asked again with the next token.
 */
export async function askSignedIn<Reply>(
  { getToken, distrust }: TokenSource,
  ask: (token: string | null | undefined) => Promise<Reply>,
): Promise<Reply> {
  const token = await getToken();
  try {
    return await ask(token);
  } catch (failure) {
    const hasEnded = failure instanceof AccessError && failure.reason === "signed_out";
    if (!token || !hasEnded || !distrust?.(token)) throw failure;
  }
  return ask(await getToken());
}
