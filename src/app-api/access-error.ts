export type AccessReason = "signed_out" | "mfa_required" | "unavailable";

/** The sign-in is missing, does not suffice, or could not be checked. */
export class AccessError extends Error {
  override name = "AccessError";

  constructor(readonly reason: AccessReason) {
    super(reason);
  }
}
