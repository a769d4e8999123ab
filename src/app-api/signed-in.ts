import { AccessError } from "./access-error";

/** Where the token of a signed-in user comes from. */
export interface TokenSource {
  /** An `AccessError` of its own reaches the caller as it is. */
  getToken(): Promise<string | null | undefined>;
  /** Is told of a token that the server takes for ended. True when `getToken` has another in its place. */
  distrust?: ((token: string) => boolean) | undefined;
}

/**
 * Asks with the user's token. A device whose clock is behind takes one for live that has ended: the server
 * refuses it before it does anything, and is asked once more with the next.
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
