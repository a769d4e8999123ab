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
    // One reset keeps its request id until its result is known, also with a newer code from the
    // authenticator. For another account or password the id is new: under the old one the server would repeat
    // its old result.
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
