export type FinancialReason =
  | "invalid_request"
  | "unavailable"
  | "forbidden"
  | "conflict"
  | "mfa_required"
  | "signed_out";

/** A refusal of the money protocol. Callers branch on the reason alone. */
export class FinancialError extends Error {
  override readonly name = "FinancialError";

  constructor(
    readonly reason: FinancialReason,
    /** Why, for the user, where the reason alone would mislead them. */
    readonly sentence?: string,
    /** The entry that is meant, as an `EntryName`. A newer server may have one that this build doesn't know. */
    readonly entry?: string,
  ) {
    super(reason);
  }
}

export function requireFinancial(condition: unknown, reason: FinancialReason): asserts condition {
  if (!condition) throw new FinancialError(reason);
}
