import { createSetupService, type NoAnswer, type SetupServiceOptions } from "./setup-service";

const TIMEOUT_MS = 30_000;

/**
 * Sets a new password with the reset code that support gave, and a code of the authenticator or a
 * backup code. "unconfirmed": it may have been set already. It never fails.
 */
export type PasswordReset = (
  email: string,
  resetCode: string,
  factorCode: string,
  password: string,
) => Promise<"reset" | "unconfirmed" | NoAnswer>;

export function createPasswordReset(options: SetupServiceOptions): PasswordReset {
  const ask = createSetupService("password reset", TIMEOUT_MS, options);
  let open: { reset: string; requestId: string } | undefined;

  return async (email, resetCode, factorCode, password) => {
    // A reset keeps its id until its result is known, while the authenticator goes on to other codes.
    // Another account or password is another reset: under the old id its result would be the old one's.
    const reset = JSON.stringify([email, resetCode, password]);
    if (open?.reset !== reset) open = { reset, requestId: options.newRequestId() };
    const { requestId } = open;

    const request = { email, resetCode, factorCode, password, requestId };
    const answer = await ask(request, (reply, { status, error }) => {
      if (reply.ok) return status === "reset" ? status : "unavailable";
      return error === "unconfirmed" ? error : "unavailable";
    });
    if ((answer === "reset" || answer === "refused") && open?.requestId === requestId) open = undefined;
    return answer;
  };
}
